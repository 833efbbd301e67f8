// Summarises whole books, fragment by fragment, since passages found by a search would miss most chapters.
import { uniq } from 'es-toolkit'
import { cutText } from '../../../../base/cut-text'
import type { ReadyFile } from '../../store/sources'
import type { Asker } from '../asking'
import { type BookSection, buildBookSections } from './book-sections'
import { MAX_CHUNKS, splitTextIntoChunks } from './chunks'
import { readSourceContent } from './source-content'

const MAX_EXCERPT_CHARS = 2800
const MAX_SUMMARY_CHARS = 2000
const MAX_NAMED_SECTIONS = 8

export interface SourceBrief {
  fileId: string
  fileName: string
  summary: string
  sections: BookSection[]
  /** The beginning of the text. */
  excerpt: string
  contentChars: number
}

export interface BookReadings {
  briefs: SourceBrief[]
  /** The number of fragments that could not be read. */
  unreadCount: number
  /** Messages for the learner about sources that were left out, completely or in part. */
  notes: string[]
}

/**
 * Handles the files in order and reads no more than maxFiles of them. The others are only named in
 * the notes.
 */
export async function buildLearningSourceBriefs(
  asker: Asker,
  files: ReadyFile[],
  maxFiles = 4,
): Promise<BookReadings> {
  const briefs: SourceBrief[] = []
  const partlyRead: string[] = []
  let unreadCount = 0
  for (const file of files.slice(0, maxFiles)) {
    asker.job.showStep(`读取 ${file.name}`)
    const { text, isCut } = await readSourceContent(asker, file)
    // Splits without a limit on the count, because the default limit would hide that there was
    // more. A text of 30 chunks is noted as partly read, and only its first 24 go to the model.
    const chunks = splitTextIntoChunks(text, undefined, Number.POSITIVE_INFINITY)
    if (isCut || chunks.length > MAX_CHUNKS) partlyRead.push(file.name)
    const reading = await buildBookSections(asker, file, chunks.slice(0, MAX_CHUNKS))
    unreadCount += reading.unreadCount
    // A file without sections gets no brief, but its unread fragments and its place in partlyRead
    // have been recorded by now.
    if (reading.sections.length === 0) continue
    // The excerpt and contentChars come from the text as it was read, so for a cut source the
    // count is that of the cut text.
    briefs.push({
      fileId: file.fileId,
      fileName: file.name,
      summary: buildSourceSummary(reading.summary, reading.sections, file.name),
      sections: reading.sections,
      excerpt: cutText(text, MAX_EXCERPT_CHARS),
      contentChars: text.length,
    })
  }
  const unread = files.slice(maxFiles).map(({ name }) => name)
  // A note whose condition doesn't hold is false and is filtered out, so a complete reading gives
  // an empty list.
  const notes = [
    unreadCount > 0 && `有 ${unreadCount} 个片段未能读取。`,
    partlyRead.length > 0 && `只精读了开头部分：${partlyRead.join('、')}。`,
    unread.length > 0 && `未精读：${unread.join('、')}。`,
  ].filter((note) => note !== false)
  return { briefs, unreadCount, notes }
}

/**
 * Joins the model's summary, the section count and the first titles. An empty summary or a missing
 * title list is dropped before joining. With 10 sections the count says 10, but only 8 are named.
 */
export const buildSourceSummary = (summary: string, sections: BookSection[], fileName: string): string =>
  cutText(
    uniq([
      summary,
      `${fileName} 共整理出 ${sections.length} 个章节/模块。`,
      sections.length > 0 &&
        `前几章：${sections
          .slice(0, MAX_NAMED_SECTIONS)
          .map(({ title }) => title)
          .join('、')}`,
    ])
      .filter(Boolean)
      .join(' '),
    MAX_SUMMARY_CHARS,
  )
