/*
 * Draws one file of the picker and reports a click through onChoose, without deciding what the
 * click leads to. The row reads the transcript's state in its own observer, so a change there need
 * not redraw the list.
 */
import { Checkbox } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import type { LibraryFileRecord } from '../../../common/types'
import { KindIcon, titleWhenCut } from '../../../kit'
import type { TranscriptStates, TranscriptStatus } from '../../../library'
import css from './source-picker.module.css'

/**
 * The picker passes this to SparseList as the row height, and the row sets it as its own, so both
 * have to come from this one constant.
 */
export const SOURCE_ROW_HEIGHT_PX = 52

interface SourceRowProps {
  file: LibraryFileRecord
  isAttached: boolean
  isChosen: boolean
  transcripts: TranscriptStates
  onChoose(file: LibraryFileRecord): void
}

/** The whole row is a button; its checkbox only shows the state. */
export const SourceRow = observer(function SourceRow({
  file,
  isAttached,
  isChosen,
  transcripts,
  onChoose,
}: SourceRowProps) {
  const { fileId, name, classify } = file
  const transcript = transcripts.statusOf(fileId)
  // Matches the rule in the picker's `choose`: a transcript that is still being checked, or has no
  // known state, counts as needed.
  const needsTranscript = classify === 'media' && transcript !== 'ready'
  return (
    // biome-ignore lint/a11y/useSemanticElements: an input could not hold the texts of the row
    <button
      type="button"
      role="checkbox"
      aria-checked={isAttached || isChosen}
      aria-disabled={isAttached || undefined}
      className={css.row}
      data-is-chosen={isChosen || undefined}
      style={{ height: SOURCE_ROW_HEIGHT_PX }}
      onClick={() => onChoose(file)}
    >
      <Checkbox.Indicator size="xs" checked={isAttached || isChosen} />
      <KindIcon kind={classify} />
      <span {...titleWhenCut}>{name || fileId}</span>
      <small>{stateOf(classify, isAttached, transcript)}</small>
      <small {...titleWhenCut}>
        {classify}
        {needsTranscript && !isAttached && ' · 点击将跳转到媒体页面，先完成转录。'}
      </small>
    </button>
  )
})

/**
 * The order of the tests decides: an attached media file reads 已接入 even without a transcript, and
 * an unknown state ends as 需先转录.
 */
function stateOf(classify: string, isAttached: boolean, transcript?: TranscriptStatus): string {
  if (isAttached) return '已接入'
  if (classify !== 'media') return '可直接使用'
  if (transcript === 'ready') return '已转录'
  return transcript === 'checking' ? '检查中' : '需先转录'
}
