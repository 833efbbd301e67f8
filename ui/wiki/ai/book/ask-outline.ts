/*
 * Asks the model which chapters one fragment of a book contains, and describes the answer by a
 * schema. Each fragment is asked about alone, so the candidates still have to be merged by the
 * caller. The request goes through askCached, which gets the prompt, payload and schema in one
 * object.
 */
import { z } from 'zod/mini'
import type { ReadyFile } from '../../store/sources'
import { type Answer, type Asker, records, text, texts } from '../asking'
import { askCached } from './ask-cached'

const outline = z.object({
  chunkSummary: text,
  coverageHint: text,
  chapterCandidates: records({ title: text, summary: text, knowledgeClues: texts }),
})

/** The topics of one fragment of a book. */
export type ChunkOutline = z.output<typeof outline>

export interface BookChunk {
  file: ReadyFile
  text: string
  /** The index of the fragment, from 0. */
  index: number
  total: number
}

/**
 * The payload counts fragments from 1: index 0 of 24 is sent as chunk 1 of 24.
 */
export const outlineWholeBookChunk = (asker: Asker, chunk: BookChunk): Promise<Answer<ChunkOutline>> =>
  askCached(asker, {
    prompt: [
      '请像通读整本教材一样精读当前片段。',
      '如果技能 learning-chapter-deep-review 可用，请严格遵循它。',
      '目标是得到整本书的章节框架，而不是总结这个片段。',
      '请找出片段中出现的章节、模块、单元或主题，并给出稳定的标题。',
      '不要依赖 PDF 自带的大纲；片段没有明显标题时也不要放弃。',
    ],
    system:
      'You extract ordered chapter candidates from a chunk of a whole textbook. Return strict JSON only.',
    payload: {
      sourceFile: describeSource(chunk.file),
      chunkIndex: chunk.index + 1,
      totalChunks: chunk.total,
      chunkText: chunk.text,
    },
    maxChars: 16_000,
    schema: outline,
  })

/**
 * A file without a name is shown to the model by its id.
 */
export const describeSource = ({ fileId, name, classify }: ReadyFile) => ({
  fileId,
  classify,
  fileName: name || fileId,
})
