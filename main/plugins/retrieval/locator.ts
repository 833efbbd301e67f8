import { firstText } from '../../../base/values'
import type { OpenRecord } from '../../../bridge/records'

/**
 * Returns the position of a passage in its document, as it is shown to the model and the user, or "" when it is
 * unknown.
 */
export function describeChunkLocation(metadata: OpenRecord): string {
  const { loc, timestamps } = metadata as { loc?: OpenRecord; timestamps?: OpenRecord }
  const page = Number(loc?.pageNumber ?? metadata.pageNumber ?? Number.NaN)
  if (Number.isFinite(page) && page > 0) return `page ${Math.trunc(page)}`

  const start = firstText(timestamps?.from, metadata.from, metadata.start, metadata.start_time)
  const end = firstText(timestamps?.to, metadata.to, metadata.end, metadata.end_time)
  if (start || end) return `${start || '?'} - ${end || '?'}`

  const { sectionTitle, section, chapter, title, heading, chunkIndex } = metadata
  const name = firstText(sectionTitle, section, chapter, title, heading)
  if (name) return name

  const index = Number(chunkIndex ?? Number.NaN)
  return Number.isFinite(index) && index >= 0 ? `chunk ${Math.trunc(index) + 1}` : ''
}
