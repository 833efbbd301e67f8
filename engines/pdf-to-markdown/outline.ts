// The outline of a PDF, which viewers show as bookmarks. It tells headings and their levels more reliably than their looks.
import { intersection } from 'es-toolkit'
import type { PDFDocumentProxy } from 'pdfjs-host/legacy/build/pdf.mjs'
import { rawTextOf } from '../common/pages/layout/roles'
import type { AnalyzedPage, Block, BlockKind } from '../common/pages/model'

type OutlineItems = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>

interface Entry {
  titles: string[]
  /** Counts from 1. */
  depth: number
}

/** Finding the page of an entry takes up to a millisecond, and real outlines are much shorter. */
const MAX_ENTRIES = 10_000
const MAX_HEADING_LINES = 4
const NUMBER = /^(?:[A-Z]|[IVX]+|\d{1,2})(?:\.\d{1,2})*\.?\s+(?=\S)/
const HEADING_KINDS: readonly BlockKind[] = ['title', 'heading']
/** Headings that look like the text are taken for these. */
const SIMILAR_KINDS: readonly BlockKind[] = ['paragraph', 'listItem']

export class Outline {
  readonly #entriesByPage = new Map<string, Entry[]>()
  /** Some entries lead to the end of the page before their heading. */
  #unusedOfLastPage: Entry[] = []

  private constructor(private readonly document: PDFDocumentProxy) {}

  static async read(document: PDFDocumentProxy): Promise<Outline> {
    const outline = new Outline(document)
    let [items, room] = [(await readItems(document)) ?? [], MAX_ENTRIES]
    for (let depth = 1; items.length && room > 0; depth++) {
      const level = items.slice(0, room)
      const pages = await Promise.all(level.map(({ dest }) => pageOf(document, dest)))
      for (const [at, { title }] of level.entries())
        outline.#add(pages[at], { titles: titlesOf(title), depth })
      room -= level.length
      items = level.flatMap((item) => item.items)
    }
    return outline
  }

  /**
   * Returns the depth of each heading that the outline lists, also of those that were taken for other text. Must be called for
   * each page, in ascending order.
   */
  async findHeadings({ index, blocks }: AnalyzedPage): Promise<Map<Block, number>> {
    const page = JSON.stringify((await this.document.getPage(index + 1)).ref)
    const own = this.#entriesByPage.get(page) ?? []
    const depths = new Map<Block, number>()
    for (const kinds of [HEADING_KINDS, SIMILAR_KINDS]) {
      for (const block of blocks) {
        const mayBeHeading = kinds.includes(block.kind) && !block.entryEnd && !block.continues
        if (!mayBeHeading || block.lines.length > MAX_HEADING_LINES) continue
        const titles = titlesOf(rawTextOf(block))
        const entry = take(own, titles) ?? take(this.#unusedOfLastPage, titles)
        if (entry) depths.set(block, entry.depth)
      }
    }
    this.#unusedOfLastPage = own
    return depths
  }

  #add(page: string | undefined, entry: Entry) {
    if (!page) return
    const entries = this.#entriesByPage.get(page)
    if (entries) entries.push(entry)
    else this.#entriesByPage.set(page, [entry])
  }
}

/** pdf.js never answers if an outline has thousands of levels, and only an unhandled rejection tells it. */
async function readItems(document: PDFDocumentProxy): Promise<OutlineItems | undefined> {
  let onFailure = () => {}
  const failure = new Promise<undefined>((resolve) => {
    onFailure = () => resolve(undefined)
  })
  process.on('unhandledRejection', onFailure)
  try {
    return await Promise.race([document.getOutline(), failure])
  } finally {
    process.off('unhandledRejection', onFailure)
  }
}

/** Returns the reference of the page to which an entry leads, or undefined if it leads nowhere. */
async function pageOf(document: PDFDocumentProxy, dest: unknown): Promise<string | undefined> {
  const target = typeof dest === 'string' ? await document.getDestination(dest).catch(() => null) : dest
  return Array.isArray(target) ? JSON.stringify(target[0]) : undefined
}

/** A heading is used once, since running heads may repeat it. */
function take(entries: Entry[], titles: string[]): Entry | undefined {
  const at = entries.findIndex((entry) => intersection(entry.titles, titles).length)
  return at < 0 ? undefined : entries.splice(at, 1)[0]
}

/** Returns the letters and digits of a title with and without its number, which the outline often omits. */
function titlesOf(text: string): string[] {
  const lettersOf = (title: string) =>
    title
      .normalize('NFKC')
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, '')
  return [text, text.trim().replace(NUMBER, '')].map(lettersOf).filter(Boolean)
}
