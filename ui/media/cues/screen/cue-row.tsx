/*
 * Draws one cue with its number, times, text and, if there is one, translation. Pressing a text or
 * a tool calls the shared actions with the row's index or content; the row itself changes nothing.
 * The tools are mounted only while useNearRow reports the row as near, which keeps the other rows
 * light.
 */
import { BookPlus, Copy, ListPlus, type LucideIcon, Pencil, Trash2 } from 'lucide-react'
import { memo } from 'react'
import { timeToSeconds } from '../../../../base/subtitles/times'
import type { TranscriptItem } from '../../../../base/subtitles/types'
import { type TextPair, useText } from '../../../common/texts'
import { IconButton } from '../../../kit'
import { useNearRow } from '../../use-near-row'
import css from './cue-list.module.css'
import { CueText } from './cue-text'
import type { RowActions } from './row-actions'

interface CueRowProps {
  cue: TranscriptItem
  /**
   * Counts from 0 and names the cue in calls to the actions, so it must be the cue's present
   * position. The number on screen is one higher.
   */
  index: number
  /** Empty while no translation is shown. */
  translation: string
  /** Whether the form has a field for a translation. */
  takesTranslation: boolean
  /** The matches that are highlighted in the texts. */
  expression: RegExp | undefined
  /**
   * Marks the row as a whole; the highlights inside its texts come from the expression.
   */
  isCurrentMatch: boolean
  /** Whether the cue can be read and copied, but not changed. */
  isLocked: boolean
  actions: RowActions
}

/**
 * The props are compared by identity, so the list has to pass the same actions and expression
 * objects between its renders, or the memo saves nothing.
 */
export const CueRow = memo((props: CueRowProps) => {
  const { cue, index, translation, expression, isLocked, actions } = props
  const t = useText()
  const { isNear, rowProps } = useNearRow()
  // The caret is an offset in the cue's text. The translation leaves it out, because an offset
  // counted there would point to an unrelated place.
  const openForm = (caret?: number) => actions.openForm(index, caret)
  // The match attribute is undefined rather than false, because React would write a false data
  // attribute out as "false", and a selector for the bare attribute would still match.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form
    <div
      role="group"
      aria-label={String(index + 1)}
      className={css.cue}
      data-match={props.isCurrentMatch || undefined}
      {...rowProps}
    >
      <small>{index + 1}</small>
      <div>
        <header>
          <TimeButton stamp={cue.timestamps.from} onSeek={actions.seek} />–
          <TimeButton stamp={cue.timestamps.to} onSeek={actions.seek} />
          {isNear && <RowTools {...props} />}
        </header>
        <CueText
          className="sivu-title"
          text={cue.text}
          expression={expression}
          onPress={isLocked ? undefined : openForm}
        />
        {translation && (
          <CueText
            className={css.translation}
            text={translation}
            expression={expression}
            onPress={isLocked ? undefined : () => openForm()}
          />
        )}
        {!translation && props.takesTranslation && (
          <button type="button" className={css.translation} disabled={isLocked} onClick={() => openForm()}>
            {t('sivu617', '点击添加翻译文本')}
          </button>
        )}
      </div>
    </div>
  )
})

/**
 * Shows seconds with two decimals, so a stamp of 65.5 seconds reads 65.50s. The click passes on
 * the stamp itself, so the rounding doesn't shift the seek.
 */
function TimeButton({ stamp, onSeek }: { stamp: string; onSeek(stamp: string): void }) {
  const t = useText()
  return (
    <button type="button" title={t('sivu614', '定位到此处')} onClick={() => onSeek(stamp)}>
      {timeToSeconds(stamp).toFixed(2)}s
    </button>
  )
}

function RowTools({ cue, index, isLocked, actions }: CueRowProps) {
  const t = useText()
  // A tool is disabled in a locked row unless it passes false for changesCues, as the two that
  // only read the cue do. The icon also picks the behaviour: Trash2 makes the button red and has
  // it ignore double clicks.
  const tool = (text: TextPair, Icon: LucideIcon, onClick: () => void, changesCues = true) => (
    <IconButton
      size="sm"
      tooltip="top"
      label={t(...text)}
      color={Icon === Trash2 ? 'red' : undefined}
      disabled={changesCues && isLocked}
      ignoresDoubleClick={Icon === Trash2}
      onClick={onClick}
    >
      <Icon size={14} />
    </IconButton>
  )
  return (
    <span className={css.tools}>
      {tool(['sivu9', '添加到笔记'], BookPlus, () => actions.addToNote(index), false)}
      {tool(['sivu619', '复制文本'], Copy, () => actions.copy(cue.text), false)}
      {tool(['sivu620', '在下方插入字幕'], ListPlus, () => actions.insertBelow(index))}
      {tool(['sivu457', '编辑字幕'], Pencil, () => actions.openForm(index))}
      {tool(['sivu621', '删除字幕'], Trash2, () => actions.delete(index))}
    </span>
  )
}
