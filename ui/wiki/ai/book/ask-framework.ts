/*
 * Merges the outlines of a book's fragments into one ordered list of chapters. The question goes
 * through askCached, so repeating it with the same outlines and model needs no new request once it
 * has been answered.
 */
import { z } from 'zod/mini'
import type { ContextPayload } from '../../../../bridge/ai'
import type { ReadyFile } from '../../store/sources'
import { type Answer, type Asker, numbers, records, text, texts } from '../asking'
import { askCached } from './ask-cached'
import { type ChunkOutline, describeSource } from './ask-outline'

/**
 * Missing fields become empty when parsed, so even a usable answer may have no chapters.
 */
const framework = z.object({
  summary: text,
  chapters: records({
    title: text,
    summary: text,
    knowledgeClues: texts,
    chunkIndexes: numbers,
    coverageNote: text,
  }),
})

export type BookFramework = z.output<typeof framework>

export interface IndexedOutline extends ChunkOutline {
  /** The index of the fragment, from 0. */
  chunkIndex: number
}

/**
 * Fragments are numbered from 1 for the model: index 0 is sent as 1. If the payload exceeds
 * maxChars, the chapter candidates are first cut to title and summary, then to the title alone.
 */
export const buildWholeBookFramework = (
  asker: Asker,
  file: ReadyFile,
  outlines: IndexedOutline[],
): Promise<Answer<BookFramework>> =>
  askCached(asker, {
    prompt: [
      '请根据整本书的逐段精读结果，建立完整的章节框架。',
      '保持书本的真实顺序，不要只保留少数模块。',
      '合并重复的章节，补齐靠后的章节，不要遗漏信息较弱的片段。',
      '不要依赖 PDF 自带的大纲，只依据正文片段的结果。',
      '同一章节标题有不同写法时，使用最稳定、最易读的一种。',
    ],
    system: 'You merge whole-book chunk notes into an ordered chapter framework. Return strict JSON only.',
    payload: {
      sourceFile: describeSource(file),
      chunkOutlines: outlines.map(({ chunkIndex, ...outline }) => ({
        chunkIndex: chunkIndex + 1,
        ...outline,
      })),
    },
    reductions: [
      changeCandidates(({ title, summary }) => ({ title, summary })),
      changeCandidates(({ title }) => ({ title })),
    ],
    maxChars: 24_000,
    schema: framework,
  })

/**
 * Builds a reduction that copies what it changes, leaving the original payload intact.
 */
function changeCandidates(change: (candidate: ChunkOutline['chapterCandidates'][number]) => object) {
  return (payload: ContextPayload): ContextPayload => ({
    ...payload,
    chunkOutlines: (payload.chunkOutlines as IndexedOutline[]).map((outline) => ({
      ...outline,
      chapterCandidates: outline.chapterCandidates.map(change),
    })),
  })
}
