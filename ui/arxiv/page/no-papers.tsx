import { EmptyState, Skeleton } from '@mantine/core'
import { range } from 'es-toolkit'
import { SearchX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { Delayed, LoadFailure, LoadingLines } from '../../kit'
import type { ArxivFeed } from '../feed'
import css from './arxiv-page.module.css'
import cards from './paper-cards.module.css'
import type { View } from './view-bar'

const PLACEHOLDER_ROWS = 11 // including the table head
const PLACEHOLDER_COLUMNS = 4
const PLACEHOLDER_CARDS = 6

/**
 * Shown in place of an empty list: placeholders, a failure or a hint. Favourites don't depend on arXiv, so they pass no
 * `feed`.
 */
export const NoPapers = observer(function NoPapers({ feed, mode }: { feed?: ArxivFeed; mode: View['mode'] }) {
  const t = useText()
  if (feed?.pausedUntil) return null // The page shows the pause above the list.
  if (feed?.isLoading) {
    return (
      <div className={css.placeholders}>{mode === 'list' ? <PlaceholderRows /> : <PlaceholderCards />}</div>
    )
  }
  if (feed?.failure && !feed.papers.length) return <LoadFailure error={feed.failure} onRetry={feed.search} />
  return (
    <EmptyState className={css.empty} icon={<SearchX size={32} />} title={t('sivu893', '没有找到任何论文')} />
  )
})

const PlaceholderRows = () => (
  <Delayed>
    {range(PLACEHOLDER_ROWS).map((row) => (
      <div key={row} className={css.placeholderRow}>
        {range(PLACEHOLDER_COLUMNS).map((column) => (
          <Skeleton key={column} height={8} width={row ? '100%' : 48} />
        ))}
      </div>
    ))}
  </Delayed>
)

const PlaceholderCards = () => (
  <div className={cards.cards}>
    {range(PLACEHOLDER_CARDS).map((card) => (
      <div key={card} className={cards.card}>
        <LoadingLines />
      </div>
    ))}
  </div>
)
