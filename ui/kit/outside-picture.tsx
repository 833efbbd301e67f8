import { type ComponentProps, useState } from 'react'
import { useText } from '../common/texts'
import css from './outside-picture.module.css'

/**
 * A picture from the web in a text. Loading it would tell its server that the text is being read, and pass on whatever the
 * address contains. So it is loaded only when the user asks for it.
 */
export function OutsidePicture({ src, alt }: Pick<ComponentProps<'img'>, 'src' | 'alt'>) {
  const t = useText()
  const [isWanted, setWanted] = useState(false)
  const address = typeof src === 'string' ? src : ''
  const host = /^https?:/i.test(address) ? URL.parse(address)?.host : undefined
  if (!host) return alt || address
  if (isWanted) return <img src={address} alt={alt ?? ''} referrerPolicy="no-referrer" draggable={false} />
  return (
    <button type="button" className={css.load} title={address} onClick={() => setWanted(true)}>
      {alt ? `${alt} – ` : ''}
      {t('sivu2350', '显示来自 {{host}} 的图片', { host })}
    </button>
  )
}
