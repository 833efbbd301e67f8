// The text in a recognition plugin's reply, which may wrap its segments or have none.
import { buildTranscriptParagraphs } from '../../../../base/subtitles/paragraphs'
import { normalizeTranscriptList } from '../../../../base/subtitles/transcript'
import { isRecord, textOf } from '../../../../base/values'

/** Takes the `data` of the reply. */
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
      .map(({ text, content }) => textOf(text) || textOf(content))
      .filter(Boolean)
      .join(' ')
  const texts = [payload.text, payload.transcript, payload.content, outer.text]
  return texts.map(textOf).find(Boolean) ?? ''
}
