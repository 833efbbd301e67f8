import { EmptyState } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useText } from '../../common/texts'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import css from './article.module.css'
import { useArticle } from './use-article'

/** The browser lays out this many characters within a frame or two. Three hours of speech have ten times as many. */
const PIECE_CHARS = 20_000

export const ArticleView = observer(({ session }: { session: MediaSubtitleSession }) => {
  const t = useText()
  const { shownText } = useArticle(session)
  if (!shownText) return <EmptyState title={t('sivu622', '暂无字幕')} />
  return (
    <div className={css.scroller}>
      <GrowingText text={shownText} />
    </div>
  )
})

/** Draws the start at once and the rest frame by frame. All pieces run on as one text, also when it is copied. */
function GrowingText({ text }: { text: string }) {
  const [drawnChars, setDrawnChars] = useState(PIECE_CHARS)
  useEffect(() => {
    if (drawnChars >= text.length) return
    const frame = requestAnimationFrame(() => setDrawnChars(drawnChars + PIECE_CHARS))
    return () => cancelAnimationFrame(frame)
  }, [drawnChars, text])
  const pieces = []
  for (let start = 0; start < Math.min(drawnChars, text.length); start += PIECE_CHARS)
    pieces.push(<span key={start}>{text.slice(start, start + PIECE_CHARS)}</span>)
  return <p className={css.text}>{pieces}</p>
}
