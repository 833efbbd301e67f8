import { Parser } from 'htmlparser2'
import { readChapters } from './epub-package'
import type { LoadedDocument } from './loaded-document'

/** Returns one document for each chapter. */
export async function loadEpub(path: string): Promise<LoadedDocument[]> {
  const chapters = await readChapters(path, xhtmlToText)
  return chapters.map((pageContent) => ({ pageContent, metadata: { source: path } }))
}

/** "rt" and "rp" hold the pronunciation of Japanese characters, which would repeat the words. */
const LEFT_OUT = tags('head script style rt rp')
const PARAGRAPHS = tags(
  'address article aside blockquote div dl figure footer h1 h2 h3 h4 h5 h6 header hr nav ol p pre section table ul',
)
const LINES = tags('br dd dt figcaption li tr')
const CELLS = tags('td th')

const MAX_DEPTH = 5000 // The parser's work for each tag grows with the number of open ones.

function tags(names: string) {
  return new Set(names.split(' '))
}

/** Separates paragraphs by empty lines, so that the text can later be split between them. */
export function xhtmlToText(xhtml: string): string {
  let text = ''
  let depth = 0
  let depthLeftOut = 0
  const parser = new Parser(
    {
      onopentagname(name) {
        if (++depth > MAX_DEPTH) throw new Error('The book is damaged: a chapter is nested too deeply')
        if (LEFT_OUT.has(name)) depthLeftOut++
        if (PARAGRAPHS.has(name)) text += '\n\n'
        if (LINES.has(name)) text += '\n'
        if (CELLS.has(name)) text += ' '
      },
      ontext(piece) {
        if (!depthLeftOut) text += piece.replace(/\s+/g, ' ')
      },
      onclosetag(name) {
        depth--
        if (LEFT_OUT.has(name)) depthLeftOut--
        if (PARAGRAPHS.has(name)) text += '\n\n'
      },
    },
    { recognizeSelfClosing: true }, // As in any XML, <script/> has no content.
  )
  parser.end(xhtml)
  const lines = text.split('\n').map((line) => line.replace(/ +/g, ' ').trim())
  return lines
    .filter((line, index) => line || lines[index - 1])
    .join('\n')
    .trim()
}
