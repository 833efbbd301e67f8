// The host cuts the context off at a certain length, and the marked passages come last. So the texts of documents are
// shortened to the space that the rest leaves.

import { cutText } from '../../../base/cut-text'
import type { ContextPayload } from '../../../bridge/ai'

type FileText = NonNullable<ContextPayload['fileContexts']>[number]

/** The length of the heading, number and blank lines around an entry. */
const FRAME_CHARS = 80
const GAP = '\n\n…\n\n'
/** A shorter excerpt would be useless. */
const MIN_EXCERPT_CHARS = 200

/**
 * Shortens the texts so that all fit beside `rest`, and together have at most `maxTextChars`. Space that short texts
 * don't need goes to the longer ones.
 */
export function shareSpace(
  files: FileText[],
  rest: ContextPayload,
  maxChars: number,
  maxTextChars: number,
): FileText[] {
  const frames = files.reduce((sum, file) => sum + FRAME_CHARS + file.fileName.length, 0)
  let space = Math.min(maxTextChars, maxChars - lengthOf(rest) - frames)
  const contents = new Map<FileText, string>()
  const shortestFirst = files.toSorted((a, b) => a.content.length - b.content.length)
  for (const [index, file] of shortestFirst.entries()) {
    const content = shortenMiddle(file.content, Math.floor(space / (files.length - index)))
    space -= content.length
    contents.set(file, content)
  }
  return files.flatMap((file) => {
    const content = contents.get(file)
    return content ? { ...file, content } : []
  })
}

function lengthOf({ instruction = '', fileIndex, retrievalChunks, textContexts }: ContextPayload): number {
  const entries = [
    instruction,
    ...(fileIndex ?? []).map(({ fileId, fileName }) => fileId + fileName),
    ...(retrievalChunks ?? []).map(({ fileName, locator = '', text }) => fileName + locator + text),
    ...(textContexts ?? []),
  ]
  return entries.reduce((sum, entry) => sum + entry.length + FRAME_CHARS, FRAME_CHARS)
}

/** Keeps the beginning and the end, which usually have the subject and the conclusion of a document. */
function shortenMiddle(text: string, length: number): string {
  if (text.length <= length) return text
  if (length < MIN_EXCERPT_CHARS) return ''
  const tailLength = Math.floor((length - GAP.length) / 4)
  const tail = text.slice(-tailLength).replace(/^[\uDC00-\uDFFF]/, '')
  return cutText(text, length - GAP.length - tailLength) + GAP + tail
}
