import { type ComponentProps, memo, useEffect, useState } from 'react'
import { useText } from '../../common/texts'
import { MarkdownRenderer } from '../../shell/markdown'
import { splitBlocks } from './blocks'
import css from './messages.module.css'

/** The Markdown of a service, which may have been told what to write by the document it was asked about. */
export const Answer = memo(function Answer({ text }: { text: string }) {
  const blocks = splitBlocks(text)
  const drawnCount = useFewAtOnce(blocks.length)
  return (
    <div className={css.answer}>
      {blocks.slice(0, drawnCount).map((block, index) => (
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

/** Formulas and code take their time. More of them in one frame would hold up whoever scrolls or types meanwhile. */
const NEW_BLOCKS_A_FRAME = 8

/** What is there from the start is drawn at once; what comes later, a few blocks a frame. */
function useFewAtOnce(count: number): number {
  const [drawn, setDrawn] = useState(count)
  const next = Math.min(count, drawn + NEW_BLOCKS_A_FRAME)
  useEffect(() => {
    if (next === drawn) return
    const frame = requestAnimationFrame(() => setDrawn(next))
    return () => cancelAnimationFrame(frame)
  }, [next, drawn])
  return next
}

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
