// Finds the parts of the document to which the text of a page refers.
import type { Rect, RectsPosition } from '../../../base/pdf/types'
import { Bibliography, type Entry, endsBibliography } from './bibliography'
import type { DocumentText, Job } from './document-text'
import { type AuthorMention, findMentions, findRaisedLabels, type LabelMention } from './mentions'
import { findNotes, findSigns, placeOfSign } from './notes'
import { overlap, RunningText, rectsOf } from './running-text'
import type { TextPage } from './text-page'

/** A link that the PDF itself contains. */
export interface OwnLink {
  rects: Rect[]
  /** The target, if it lies within the document. */
  target?: RectsPosition
}

export interface TextLinks {
  /** The references to figures, tables, sections and equations. */
  parts: { rects: Rect[]; target: RectsPosition }[]
  /**
   * The references to works and footnotes, whose text can be shown without leaving the page. `entries` of each are
   * indexes in the list of entries.
   */
  texts: { type: 'citation' | 'reference'; rects: Rect[]; entries: number[] }[]
  entries: Entry[]
  /** The indexes of own links that only lead to the entry of a work. The text of the entry replaces them. */
  replaced: number[]
}

/** In pages. Books refer to parts nearby, and have their bibliography at the end of the chapter or of the book. */
const PART_REACH = 60
const BIBLIOGRAPHY_REACH = 60
const MAX_BIBLIOGRAPHY_PAGES = 40

export class TextLinkFinder {
  /** The bibliographies by the page of their heading. */
  readonly #bibliographies = new Map<number, Promise<Bibliography>>()

  constructor(private readonly text: DocumentText) {}

  async find(pageIndex: number, ownLinks: readonly OwnLink[], job: Job): Promise<TextLinks> {
    const page = await this.text.getRunningPage(pageIndex, job)
    const found = new FoundLinks(ownLinks)
    const running = new RunningText(page.letters)
    for (const mention of findMentions(running.text)) {
      const rects = rectsOf(running.lettersBetween(mention.start, mention.end))
      if (mention.kind !== 'part') await this.#addWorks(found, mention, { pageIndex, rects }, job)
      else if (!found.ownAt(rects).length)
        found.addPart({ pageIndex, rects }, await this.#findPart(pageIndex, mention.name, job))
    }
    const signs = findSigns(page)
    const notes = findNotes(page, pageIndex, signs)
    for (const sign of signs) {
      const rects = placeOfSign(sign)
      const note = notes.find((other) => other.sign === sign)
      const works = findRaisedLabels(sign.name)
      if (note) found.addNote(rects, note.entry)
      else if (works) await this.#addWorks(found, works, { pageIndex, rects }, job)
    }
    return found.links
  }

  async #addWorks(
    found: FoundLinks,
    mention: LabelMention | AuthorMention,
    { pageIndex, rects }: RectsPosition,
    job: Job,
  ) {
    const bibliography = await this.#findBibliography(pageIndex, job)
    if (bibliography && !bibliography.holds(pageIndex, rects))
      found.addWorks(rects, findEntries(bibliography, mention))
  }

  /** Returns the nearest part with this name. */
  async #findPart(pageIndex: number, name: string, job: Job): Promise<RectsPosition | undefined> {
    const count = await this.text.countPages()
    for (let distance = 0; distance <= PART_REACH; distance++) {
      for (const index of new Set([pageIndex + distance, pageIndex - distance])) {
        if (index < 0 || index >= count) continue
        const { parts } = await this.text.getLandmarks(index, job)
        const rects = parts.get(name) ?? parts.get(name.replace(/[a-z]$/, '')) // For "figure 3b", "figure 3" will do.
        if (rects) return { pageIndex: index, rects }
      }
    }
    return undefined
  }

  /**
   * Looks first for the bibliography of the chapter, which follows the page, then for one at the end of the document,
   * and then for one before the page, which may belong to an appendix.
   */
  async #findBibliography(pageIndex: number, job: Job): Promise<Bibliography | undefined> {
    const count = await this.text.countPages()
    const reach = Array.from({ length: BIBLIOGRAPHY_REACH }, (_, distance) => distance)
    const order = [
      ...reach.map((distance) => pageIndex + distance),
      ...reach.map((distance) => count - 1 - distance),
      ...reach.map((distance) => pageIndex - distance),
    ]
    for (const index of new Set(order)) {
      if (index < 0 || index >= count) continue
      const { bibliography: heading } = await this.text.getLandmarks(index, job)
      if (heading === undefined) continue
      const reading = this.#bibliographies.get(index) ?? this.#readBibliography(index, heading, job)
      this.#bibliographies.set(index, reading)
      const bibliography = await reading
      if (!bibliography.isEmpty) return bibliography
    }
    return undefined
  }

  async #readBibliography(first: number, heading: number, job: Job): Promise<Bibliography> {
    const count = await this.text.countPages()
    const pages = new Map<number, TextPage>()
    for (let index = first; index < Math.min(count, first + MAX_BIBLIOGRAPHY_PAGES); index++) {
      const page = await this.text.getRunningPage(index, job).catch(() => undefined)
      if (!page) break // The page is damaged.
      pages.set(index, page)
      if (endsBibliography(page, index === first ? heading + 1 : 0)) break
    }
    return new Bibliography(pages, heading + 1)
  }
}

/** Collects the links that are found in the text of a page, and compares them with the page's own links. */
class FoundLinks {
  readonly links: TextLinks = { parts: [], texts: [], entries: [], replaced: [] }

  constructor(private readonly own: readonly OwnLink[]) {}

  /** Returns the indexes of the own links at this position. */
  ownAt(rects: readonly Rect[]): number[] {
    return [...this.own.keys()].filter((index) => overlap(rects, this.own[index]?.rects ?? []))
  }

  /** The name in the caption of the part itself gets no link. */
  addPart({ pageIndex, rects }: RectsPosition, target: RectsPosition | undefined) {
    const isItself = target?.pageIndex === pageIndex && overlap(rects, target.rects)
    if (target && !isItself) this.links.parts.push({ rects, target })
  }

  addNote(rects: Rect[], note: Entry) {
    if (!this.ownAt(rects).length) this.#addText('reference', rects, [note])
  }

  addWorks(rects: Rect[], works: readonly Entry[]) {
    const own = this.ownAt(rects)
    if (!works.length || !own.every((index) => leadsTo(this.own[index]?.target, works))) return
    this.#addText('citation', rects, works)
    this.links.replaced.push(...own)
  }

  #addText(type: 'citation' | 'reference', rects: Rect[], found: readonly Entry[]) {
    const { entries, texts } = this.links
    for (const entry of found) if (!entries.includes(entry)) entries.push(entry)
    texts.push({ type, rects, entries: found.map((entry) => entries.indexOf(entry)) })
  }
}

/**
 * Returns all entries to which the text refers. If one of them isn't found, returns none, because the text may mean
 * something else.
 */
function findEntries(bibliography: Bibliography, mention: LabelMention | AuthorMention): Entry[] {
  const findLabels = (labels: readonly string[]) => labels.map((label) => bibliography.findLabel(label))
  const entries =
    mention.kind === 'authors'
      ? mention.years.map((year) => bibliography.findWork(mention.names, year))
      : findLabels(findLabels(mention.neighbours).includes(undefined) ? [] : mention.labels)
  return entries.every((entry) => entry !== undefined) ? entries : []
}

const MAX_LINK_DISTANCE = 40 // In points. Links lead to a point a little above the line.

const leadsTo = (target: RectsPosition | undefined, entries: readonly Entry[]) =>
  entries.some(({ position }) => {
    const [from, to] = [target?.rects[0], position.rects[0]]
    return (
      target?.pageIndex === position.pageIndex && from && to && Math.abs(from[1] - to[3]) < MAX_LINK_DISTANCE
    )
  })
