// Converts whole text files to documents of the editor, and edited documents back to files.
import { countBy, isEqual } from 'es-toolkit'
import { buildCodeBlockNoteDocument } from '../build'
import {
  buildTitleHeading,
  getRichTextNodeText,
  type RichTextDocument,
  type RichTextNode,
  UNTITLED,
} from '../document'
import { applyEdits } from './apply-edits'
import { writeLineByLine } from './line-by-line'
import { readMarkdown, readSourceBlocks, type SourceBlock } from './read'
import { convertRichTextToMarkdown } from './write'

/** `format` is the file's extension without its dot. */
export function buildRichTextFileDocument(text: string, title = UNTITLED, format = 'md'): RichTextDocument {
  switch (format.toLowerCase()) {
    case 'json':
      return buildCodeBlockNoteDocument(text, title, 'json')
    case 'txt':
    case 'text':
      return buildCodeBlockNoteDocument(text, title, 'plaintext')
    default:
      return toDocument(readMarkdown(withPlainLineEndings(text)), title)
  }
}

function toDocument(blocks: RichTextNode[], fallbackTitle: string): RichTextDocument {
  const index = titleIndexOf(blocks)
  const title = buildTitleHeading(fallbackTitle)
  if (index >= 0) title.content = blocks[index]?.content
  const body = blocks.filter((_, at) => at !== index)
  return { type: 'doc', content: [title, ...(body.length ? body : [{ type: 'paragraph', content: [] }])] }
}

const withPlainLineEndings = (text: string) => text.replace(/\r\n?/g, '\n')

/** The title is the first block if that is a heading of the first level. Only properties may come before it. */
function titleIndexOf(blocks: (RichTextNode | undefined)[]): number {
  const index = isFrontMatter(blocks[0]) ? 1 : 0
  const { type, attrs } = blocks[index] ?? {}
  return type === 'heading' && attrs?.level === 1 ? index : -1
}

const isFrontMatter = (block: RichTextNode | undefined) => {
  const [first] = block?.content ?? []
  return first?.text === '---' && first.marks?.[0]?.type === 'rawMarkdown'
}

/**
 * Returns the edited file. Unchanged blocks are copied from `source`, so that a comparison of the two files shows only what
 * was edited. `fallbackTitle` is the title that the document got if the file had none.
 */
export function writeMarkdownFile(document: RichTextDocument, source: string, fallbackTitle: string): string {
  const plain = withPlainLineEndings(source)
  const own = readSourceBlocks(plain)
  const shown = own.flatMap(({ block }) => block ?? [])
  if (isEqual(document, toDocument(shown, fallbackTitle))) return source // Writing all of it takes several times as long.
  const text =
    writeLineByLine(document, plain, shown, fallbackTitle) ??
    writeBlocks(document, plain, own, shown, fallbackTitle)
  if (text === plain) return source
  return source.includes('\r\n') ? text.replace(/\n/g, '\r\n') : text
}

function writeBlocks(
  { content: [title, ...body] }: RichTextDocument,
  source: string,
  own: SourceBlock[],
  shown: RichTextNode[],
  fallbackTitle: string,
): string {
  const hasOwnTitle = titleIndexOf(shown) >= 0
  const isFallback = !hasOwnTitle && getRichTextNodeText(title) === fallbackTitle
  const [first, ...rest] = body
  const titled = title && !isFallback ? [title] : []
  const blocks = first && isFrontMatter(first) ? [first, ...titled, ...rest] : [...titled, ...body]
  const written = convertRichTextToMarkdown(blocks)
  if (written.trimEnd() === convertRichTextToMarkdown(shown).trimEnd()) return source
  const merged = mergeWithSource(blocks.map(convertRichTextToMarkdown).filter(Boolean), own, source)
  // Blocks that are written separately can merge when they are read again, such as two lists.
  const reread = (text: string) => convertRichTextToMarkdown(readMarkdown(text)).trimEnd()
  const mergedAgain = reread(merged)
  if (mergedAgain === written.trimEnd() || mergedAgain === reread(written)) return merged
  const hidden = own.filter(({ block }) => !block).map(({ start, end }) => source.slice(start, end))
  return [written.trimEnd(), ...hidden].join('\n\n') + lastLineEnding(source)
}

const lastLineEnding = (source: string) => (source.endsWith('\n') ? '\n' : '')

/** Merges the blocks of the edited document, which are in `written` as Markdown, with the unchanged parts of the source. */
function mergeWithSource(written: string[], own: SourceBlock[], source: string): string {
  const ownTexts = own.map(({ block }) => block && convertRichTextToMarkdown(block))
  const writtenCounts = countBy(written, String)
  const ownCounts = countBy(ownTexts, String)
  const sourceOf = ({ start, end }: SourceBlock) => source.slice(start, end)
  const definitions = own.filter(({ block }) => !block).map(sourceOf)
  const reread = (text: string) =>
    convertRichTextToMarkdown(readMarkdown([text, ...definitions].join('\n\n')))
  let merged = ''
  let last = -1 // The block of the source that was copied last, or -2 after a new block.
  let next = 0
  const copyBlock = (index: number, edited?: string) => {
    const { start = 0, end = 0 } = own[index] ?? {}
    if (last === index - 1) merged += source.slice(own[last]?.end ?? 0, start)
    else if (merged) merged += '\n\n'
    merged += edited ?? source.slice(start, end)
    last = index
  }
  /** Returns the next block of the source with the edits that lead to `text`, or undefined if it isn't the edited one. */
  const editNextBlock = (text: string) => {
    const block = own[next]
    const before = ownTexts[next]
    if (!block || !before || (writtenCounts[before] ?? 0) >= (ownCounts[before] ?? 0)) return undefined
    const [bullet] = /^[*+](?= )/.exec(sourceOf(block)) ?? []
    const [from = '', to = ''] = [before, text].map((one) =>
      bullet ? one.replace(/^( *)-(?= )/gm, `$1${bullet}`) : one,
    )
    const edited = applyEdits(sourceOf(block), from, to)
    const [indent = ''] = / *$/.exec(source.slice(0, block.start)) ?? []
    const isSame = edited !== undefined && reread(indent + edited) === reread(text)
    // Behind a formula that is not closed, a block is not read as it would be alone.
    return isSame || reread(indent + sourceOf(block)) !== reread(before) ? edited : undefined
  }
  /** Copies comments, link definitions and empty links, which show no text, behind the block that they follow in the source. */
  const copyHiddenBlocks = (end: number) => {
    for (; next < end; next++) if (!ownTexts[next]) copyBlock(next)
  }
  const nextShown = () => {
    const index = ownTexts.findIndex((text, index) => index >= next && text)
    return index < 0 ? own.length : index
  }
  copyHiddenBlocks(nextShown())
  for (const text of written) {
    // A text that occurs more than once, such as a rule, can't be located in the source.
    const isUnique = writtenCounts[text] === 1 && ownCounts[text] === 1
    const found = ownTexts[next] === text ? next : isUnique ? ownTexts.indexOf(text, next) : -1
    const edited = found < 0 ? editNextBlock(text) : undefined
    const index = edited === undefined ? found : next
    if (index >= 0) {
      copyHiddenBlocks(index)
      copyBlock(index, edited)
      next = index + 1
      copyHiddenBlocks(nextShown())
    } else {
      const { start, end, block } = own[next] ?? {}
      const isParagraph = block?.type === 'paragraph' && !text.includes('\n')
      const changed = isParagraph ? wrapLike(source.slice(start, end), text) : text
      merged += merged ? `\n\n${changed}` : changed
      last = -2
    }
  }
  copyHiddenBlocks(own.length)
  return merged + (last === own.length - 1 ? source.slice(own[last]?.end ?? 0) : lastLineEnding(source))
}

/** Matches a word that would start a block at the beginning of a line. */
const BLOCK_START = /^(?:[-+*=#>|:~`]|\d+[.)])/

/** Wraps the text to the line length of the paragraph that it replaces, so that lines before the change stay the same. */
function wrapLike(paragraph: string, text: string): string {
  const lines = paragraph.split('\n')
  if (lines.length === 1) return text
  const width = Math.max(...lines.map(({ length }) => length))
  let wrapped = ''
  let line = ''
  for (const word of text.split(' ')) {
    const isFull = line && `${line} ${word}`.length > width && !BLOCK_START.test(word)
    if (isFull) wrapped += `${line}\n`
    line = isFull || !line ? word : `${line} ${word}`
  }
  return wrapped + line
}
