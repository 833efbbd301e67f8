import { EmptyState } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { type ClipboardEvent, useMemo } from 'react'
import { useText } from '../../common/texts'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import css from './article.module.css'
import { cutArticle } from './article-pieces'
import { useArticle } from './use-article'

export const ArticleView = observer(({ session }: { session: MediaSubtitleSession }) => {
  const t = useText()
  const { shownText } = useArticle(session)
  const pieces = useMemo(() => cutArticle(shownText), [shownText])
  if (!shownText) return <EmptyState className={css.empty} title={t('sivu622', '暂无字幕')} />
  return (
    <div className={css.scroller}>
      <article className={css.text} onCopy={copyAsOneText}>
        {pieces.map((piece, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no other identity
          <div key={index}>{piece}</div>
        ))}
      </article>
    </div>
  )
})

/** Copies the selection without the line breaks that the browser would put between the pieces. */
function copyAsOneText(event: ClipboardEvent) {
  const selection = getSelection()
  if (!selection?.rangeCount) return
  event.clipboardData.setData('text/plain', selection.getRangeAt(0).toString())
  event.preventDefault()
}
