// Inserts a cue as a quote into the note beside the recording. The quote links back to its time.
import { formatTime2, timeToSeconds } from '../../base/subtitles/times'
import type { SubtitleMode } from '../../base/subtitles/types'
import { textOf } from '../../base/values'
import { customEvents, eventBus, type NoteQuote } from '../common/events'
import { storeMessage } from '../common/texts'
import { toast } from '../kit'
import type { MediaSubtitleSession } from './session/media-subtitle-session'
import { shownTranslation } from './translating/shown-translation'

/** The fields that the player needs when it is opened from a quote. */
interface MediaQuote extends NoteQuote {
  type: 'media-transcript-segment'
  subtitleType: 'segment'
  classify?: string
  workspaceId?: string
  mediaPath: string
  mediaSource: string
  timestampLabel: string
  start: string
  end: string
  startSeconds: number
  endSeconds: number
  segmentIndex: number
  originalText: string
  translationText: string
}

/** Quotes the texts that the session's subtitle mode shows. */
export function addCueToNote(session: MediaSubtitleSession, index: number) {
  const { file, shownLists, subtitleState } = session
  const cue = shownLists.transcript[index]
  if (!cue) return
  const translationText = textOf(shownTranslation(session)?.[index]?.text)
  const text = buildTranscriptNoteText(cue.text, translationText, subtitleState.subtitleMode)
  if (!text) return toast.error(storeMessage('sivu10', '添加到笔记失败'))
  const { from: start, to: end } = cue.timestamps
  const startSeconds = timeToSeconds(start)
  const endSeconds = timeToSeconds(end)
  const timestampLabel = `${formatTime2(startSeconds)} - ${formatTime2(endSeconds)}`
  const quote: MediaQuote = {
    id: `media-transcript-segment-${file.fileId}-${index}-${startSeconds}`,
    type: 'media-transcript-segment',
    from: 'note',
    text,
    fileId: file.fileId,
    fileName: file.name,
    sourceLabel: `${file.name} · ${timestampLabel}`,
    classify: file.classify,
    workspaceId: file.workspaceId,
    mediaPath: file.path,
    mediaSource: file.name,
    subtitleType: 'segment',
    timestampLabel,
    start,
    end,
    startSeconds,
    endSeconds,
    segmentIndex: index,
    originalText: cue.text,
    translationText,
  }
  eventBus.emit(customEvents.insertContent, quote)
}

export function buildTranscriptNoteText(original: string, translation: string, mode: SubtitleMode): string {
  const [source, translated] = [original.trim(), translation.trim()]
  if (mode === 'bilingual') return [source, translated].filter(Boolean).join('\n')
  return mode === 'translation' ? translated || source : source || translated
}
