/*
 * Draws one cue: a time button that seeks to its start, the original text, the translation and a
 * button that adds the cue to a note. The row holds no playback state; the list tells it whether
 * it is current and passes the callbacks. Only the nearness of pointer or focus is kept here.
 */
import { BookPlus } from 'lucide-react'
import { memo } from 'react'
import { formatTime2, timeToSeconds } from '../../../base/subtitles/times'
import type { SubtitleMode, TranscriptItem } from '../../../base/subtitles/types'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { useNearRow } from '../use-near-row'
import css from './transcript.module.css'

interface TranscriptRowProps {
  cue: TranscriptItem
  index: number
  mode: SubtitleMode
  /**
   * An empty text draws no line. In the 'translation' mode such a row shows just its time.
   */
  translation: string
  /** Whether the cue is being spoken. */
  isCurrent: boolean
  onSeek(seconds: number): void
  onAddToNote(index: number): void
}

/**
 * Renders again only when a prop changes by identity or its own hooks do. The row doesn't observe
 * the cue, so a changed cue has to arrive as a new object.
 */
export const TranscriptRow = memo((props: TranscriptRowProps) => {
  const { cue, index, mode, translation, isCurrent, onSeek } = props
  const t = useText()
  const { isNear, rowProps } = useNearRow()
  const start = timeToSeconds(cue.timestamps.from)
  return (
    <div className={css.row} aria-current={isCurrent || undefined} {...rowProps}>
      <button type="button" className={isCurrent ? 'sivu-marked' : undefined} onClick={() => onSeek(start)}>
        {formatTime2(start)}
      </button>
      <div>
        {mode !== 'translation' && (
          <div className="sivu-title" data-marked={isCurrent || undefined}>
            <span>{cue.text}</span>
          </div>
        )}
        {translation && <div className={css.translation}>{translation}</div>}
      </div>
      {isNear && (
        <IconButton size="sm" label={t('sivu9', '添加到笔记')} onClick={() => props.onAddToNote(index)}>
          <BookPlus size={14} />
        </IconButton>
      )}
    </div>
  )
})
