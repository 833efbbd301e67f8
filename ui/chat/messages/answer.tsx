import { type ComponentProps, memo, useState } from 'react'
import { useText } from '../../common/texts'
import { MarkdownRenderer } from '../../shell/markdown'
import { splitBlocks } from './blocks'
import css from './messages.module.css'

/** The Markdown of a service, which may have been told what to write by the document it was asked about. */
export const Answer = memo(function Answer({ text }: { text: string }) {
  return (
    <div className={css.answer}>
      {splitBlocks(text).map((block, index) => (
        <MarkdownRenderer
          // biome-ignore lint/suspicious/noArrayIndexKey: text only grows at its end
          key={index}
          source={block}
          components={components}
          enableMath
          sanitize
          codeBlockActions
        />
      ))}
    </div>
  )
})

/** Its address may carry what the model has read to whoever answers there, so nothing is loaded before it is wanted. */
function OutsidePicture({ src, alt }: ComponentProps<'img'>) {
  const t = useText()
  const [isWanted, setWanted] = useState(false)
  const host = typeof src === 'string' && /^https?:/i.test(src) ? URL.parse(src)?.host : undefined
  if (!host) return alt
  if (isWanted) return <img src={src} alt={alt} referrerPolicy="no-referrer" />
  return (
    <button type="button" className={css.picture} title={`${src}`} onClick={() => setWanted(true)}>
      {alt ? `${alt} – ` : ''}
      {t('sivu2350', '显示来自 {{host}} 的图片', { host })}
    </button>
  )
}

const components = { img: OutsidePicture }
