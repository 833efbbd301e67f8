import { countWhile } from '../../../../base/count-while'
import type { TextMatch, TextQuery } from '../../../../base/pdf/viewer-page'
import type { DocumentText, Job } from '../document-text'
import type { Letter } from '../letters'
import { searchable } from '../packed'
import {
  createExpression,
  getOriginalPlace,
  isEntireWord,
  type NormalizedText,
  normalizeText,
} from './normalized-text'

interface SearchablePage extends NormalizedText {
  /** The index in the page's original text at which each character begins. */
  starts: Uint32Array
}

const SLICE_MS = 30 // A page that the user scrolls to is only drawn after the slice.

/**
 * Reads the text of each page once and keeps it in the worker, where it takes no memory of the window and doesn't block
 * it.
 */
export class TextSearch {
  readonly #pages = new Map<number, SearchablePage>()

  constructor(private readonly text: DocumentText) {}

  /**
   * Searches at least one page, and continues until the slice or the document ends. Returns the matches of each page.
   */
  async find(query: TextQuery, pageIndex: number, maxPages: number, job: Job): Promise<TextMatch[][]> {
    const sliceEnd = performance.now() + SLICE_MS
    const lastIndex = Math.min(pageIndex + maxPages, await this.text.countPages()) - 1
    const found: TextMatch[][] = []
    for (let index = pageIndex; index <= lastIndex; index++) {
      found.push(findMatches(await this.#getPage(index, job), query))
      if (performance.now() > sliceEnd) break
    }
    return found
  }

  async #getPage(pageIndex: number, job: Job): Promise<SearchablePage> {
    const page = this.#pages.get(pageIndex) ?? (await this.#readPage(pageIndex, job))
    this.#pages.set(pageIndex, page)
    return page
  }

  async #readPage(pageIndex: number, job: Job): Promise<SearchablePage> {
    try {
      return toSearchable(await this.text.readLetters(pageIndex, job))
    } catch (error) {
      console.warn(`The text of page ${pageIndex + 1} could not be read:`, error)
      return toSearchable([])
    }
  }
}

function toSearchable(letters: readonly Letter[]): SearchablePage {
  const starts = new Uint32Array(letters.length)
  let text = ''
  for (const [index, { c, spaceAfter, lineBreakAfter }] of letters.entries()) {
    starts[index] = text.length
    text += searchable(c)
    if (spaceAfter || lineBreakAfter) text += ' '
  }
  return { ...normalizeText(text.trimEnd()), starts }
}

function findMatches(page: SearchablePage, { query, caseSensitive, entireWord }: TextQuery): TextMatch[] {
  const expression = createExpression(query, caseSensitive, page)
  if (!expression) return []
  const matches: TextMatch[] = []
  for (const match of page.text.matchAll(expression)) {
    const found = match[0].trimStart() // A sign is matched together with the blanks before it.
    const index = match.index + match[0].length - found.length
    if (!found || (entireWord && !isEntireWord(page.text, index, found.length))) continue
    const { start, end } = getOriginalPlace(page, index, found.length)
    matches.push([charAt(page.starts, start), charAt(page.starts, end - 1)])
  }
  return matches
}

/** Returns the index of the character to which an index in the text belongs. */
const charAt = (starts: Uint32Array, place: number): number =>
  countWhile(starts.length, (index) => (starts[index] as number) <= place) - 1
