// Reads the text in a recognition plugin's reply, which may or may not be divided into segments.
import { buildTranscriptParagraphs } from '../../../../base/subtitles/paragraphs'
import { normalizeTranscriptList } from '../../../../base/subtitles/transcript'
import { firstText, isRecord } from '../../../../base/values'

/** `data` is the `data` field of the reply. */
export function getTranscriptText(data: unknown): string {
  const outer = isRecord(data) ? data : {}
  const payload = isRecord(outer.data) ? outer.data : outer
  const segments = [payload.transcription, payload.segments].find(Array.isArray) ?? []
  const items = normalizeTranscriptList(segments)
  if (items.length)
    return buildTranscriptParagraphs(items)
      .map(({ text }) => text)
      .join('\n\n')
  if (segments.length)
    return segments
      .filter(isRecord)
      .map(({ text, content }) => firstText(text, content))
      .filter(Boolean)
      .join(' ')
  return firstText(payload.text, payload.transcript, payload.content, outer.text)
}
