/*
 * Shows papers as a scrolling grid of cards and calls `onScrollEnd` when the scroller comes near
 * its end. Cards are memoized, so papers that are appended to the list don't redraw the earlier
 * ones as long as `paper` and `tools` stay the same objects.
 */
import { Badge } from '@mantine/core'
import { Calendar, Users } from 'lucide-react'
import { memo, type UIEvent } from 'react'
import { formatTimestamp } from '../../common/formats'
import { useText } from '../../common/texts'
import { isNearEnd } from '../../library'
import type { ArxivPaper } from '../paper'
import { PaperActions, type PaperTools } from './paper-actions'
import css from './paper-cards.module.css'
import { MAX_SUMMARY_CHARS, ShortText } from './short-text'

interface PaperCardsProps {
  papers: ArxivPaper[]
  tools: PaperTools
  onScrollEnd?(): void
}

export function PaperCards({ papers, tools, onScrollEnd }: PaperCardsProps) {
  // Scroll events keep coming near the end, so `onScrollEnd` can be called many times in a row and
  // has to tolerate that.
  const checkForEnd = ({ currentTarget }: UIEvent) => isNearEnd(currentTarget) && onScrollEnd?.()
  return (
    <div className={css.scroller} onScroll={checkForEnd}>
      <ul className={css.cards}>
        {papers.map((paper) => (
          <PaperCard key={paper.arxivId} paper={paper} tools={tools} />
        ))}
      </ul>
    </div>
  )
}

/**
 * A new `tools` object on each render would defeat the memo. Download progress still appears,
 * since `PaperActions` observes the shelf itself.
 */
const PaperCard = memo(function PaperCard({ paper, tools }: { paper: ArxivPaper; tools: PaperTools }) {
  const t = useText()
  const { title, published, updated, authors, summary, categories } = paper
  // Empty dates and `false` are filtered out below. With equal dates only the first is shown; with
  // different ones both are, joined by a dot.
  const dates = [
    published && formatTimestamp(published, true),
    updated &&
      updated !== published &&
      t('sivu888', '更新于 {{time}}', { time: formatTimestamp(updated, true) }),
  ]
  return (
    <li className={css.card}>
      <h3 className="sivu-title">
        <ShortText text={title} />
      </h3>
      <small>
        <Calendar size={12} />
        <span>{dates.filter(Boolean).join(' · ')}</span>
      </small>
      <small>
        <Users size={12} />
        <ShortText text={authors.join(', ')} />
      </small>
      <p>
        <ShortText text={summary} maxChars={MAX_SUMMARY_CHARS} />
      </p>
      <footer>
        <div className={css.categories}>
          {[...new Set(categories)].map((category) => (
            <Badge key={category} variant="default" fw={400} c="var(--ink-soft)">
              {category}
            </Badge>
          ))}
        </div>
        <PaperActions paper={paper} tools={tools} />
      </footer>
    </li>
  )
})
