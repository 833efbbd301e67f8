/*
 * Turns the fragments of one book into a summary and a list of sections in two stages. Each
 * fragment is first outlined by the model, then the collected outlines are sent together for a
 * framework of the whole book. If the framework yields no titled chapter, the sections come from
 * the outlines instead. Both routes end in the same merge by title key, so callers get sections of
 * one shape.
 */
import { uniq } from 'es-toolkit'
import type { ReadyFile } from '../../store/sources'
import { type Asker, usableValue } from '../asking'
import { titleKey } from '../learner'
import { type BookFramework, buildWholeBookFramework, type IndexedOutline } from './ask-framework'
import { outlineWholeBookChunk } from './ask-outline'

const MAX_SECTIONS = 48
const FAILED = '学习页面生成失败'

/** A chapter or module of a book. */
export interface BookSection {
  title: string
  summary: string
  knowledgeClues: string[]
  /** The number of fragments in which the section was found. */
  chunkCount: number
  coverageNote?: string
}

export interface BookReading {
  summary: string
  sections: BookSection[]
  /** The number of fragments for which the model's answer was unusable. */
  unreadCount: number
}

/** Reads the fragments one after the other. A failed request ends the reading, since the others would fail as well. */
export async function buildBookSections(
  asker: Asker,
  file: ReadyFile,
  chunks: string[],
): Promise<BookReading> {
  const { job } = asker
  const outlines: IndexedOutline[] = []
  for (const [chunkIndex, text] of chunks.entries()) {
    job.showStep(`精读 ${file.name}`, chunkIndex + 1, chunks.length)
    const chunk = { file, text, index: chunkIndex, total: chunks.length }
    // An answer without a usable value skips the fragment, which then shows only in the difference
    // below: 10 fragments with 8 outlines give an unreadCount of 2.
    const outline = usableValue(await outlineWholeBookChunk(asker, chunk), FAILED)
    // The index is stored with the outline, because after a skipped fragment the position in the
    // list no longer tells which fragment it was.
    if (outline) outlines.push({ ...outline, chunkIndex })
  }
  const unreadCount = chunks.length - outlines.length
  if (outlines.length === 0) return { summary: '', sections: [], unreadCount }

  job.showStep(`整理 ${file.name} 的章节`)
  const framework = usableValue(await buildWholeBookFramework(asker, file, outlines), FAILED)
  const { summary = '', chapters = [] } = framework ?? {}
  const sections = normalizeFrameworkSections(chapters)
  // Chapters without a title are dropped by the merge, so a framework made of nothing else also
  // falls back to the outlines.
  return { summary, sections: sections.length > 0 ? sections : sectionsOfOutlines(outlines), unreadCount }
}

/** Merges chapters with the same title. */
export const normalizeFrameworkSections = (chapters: BookFramework['chapters']): BookSection[] =>
  mergeSections(
    chapters.map(({ chunkIndexes, coverageNote, ...chapter }) => ({
      ...chapter,
      chunkCount: uniq(chunkIndexes).length,
      coverageNote: coverageNote || undefined,
    })),
  )

const sectionsOfOutlines = (outlines: IndexedOutline[]): BookSection[] =>
  mergeSections(
    outlines.flatMap(({ chapterCandidates, coverageHint }) =>
      chapterCandidates.map((candidate) => ({
        ...candidate,
        chunkCount: 1,
        coverageNote: coverageHint ? `来源片段：${coverageHint}` : undefined,
      })),
    ),
  )

function mergeSections(sections: BookSection[]): BookSection[] {
  // A Map keeps the place of a key that is set again, so a merged section stays where its title
  // first appeared.
  const byTitle = new Map<string, BookSection>()
  for (const section of sections.filter(({ title }) => title)) {
    const key = titleKey(section.title)
    const known = byTitle.get(key)
    byTitle.set(key, known ? mergeSection(known, section) : section)
  }
  // The limit is applied after merging, so that duplicates don't use up places.
  return [...byTitle.values()].slice(0, MAX_SECTIONS)
}

/**
 * The first title wins. The counts are not added, since the fragment numbers are gone by now and
 * one fragment could count twice: chunks [1, 1] and [1, 2, 3] give max(1, 3) = 3.
 */
const mergeSection = (known: BookSection, section: BookSection): BookSection => ({
  title: known.title,
  summary: joinDistinct([known.summary, section.summary]),
  knowledgeClues: uniq([...known.knowledgeClues, ...section.knowledgeClues]),
  chunkCount: Math.max(known.chunkCount, section.chunkCount),
  coverageNote: joinDistinct([known.coverageNote, section.coverageNote]) || undefined,
})

const joinDistinct = (texts: (string | undefined)[]): string => uniq(texts).filter(Boolean).join('；')
