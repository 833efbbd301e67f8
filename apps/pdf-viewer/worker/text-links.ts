// Finds what the text of a page refers to elsewhere in the document.
import type { Rect, RectsPosition } from '../../../base/pdf/types'
import { Bibliography, type Entry, endsBibliography } from './bibliography'
import type { DocumentText, Job } from './document-text'
import { type AuthorMention, findMentions, findRaisedLabels, type LabelMention } from './mentions'
import { findNotes, findSigns, placeOfSign } from './notes'
import { overlap, RunningText, rectsOf } from './running-text'
import type { TextPage } from './text-page'

/** A link that the document has by itself. */
export interface OwnLink {
  rects: Rect[]
  /** Within the document. */
  target?: RectsPosition
}

export interface TextLinks {
  /** Figures, tables, sections, equations. */
  parts: { rects: Rect[]; target: RectsPosition }[]
  /** Works and footnotes, which one reads without going there. Each names its entries by their place in the list. */
  texts: { type: 'citation' | 'reference'; rects: Rect[]; entries: number[] }[]
  entries: Entry[]
  /** Own links that only led to where the text of a work can now be read; by their place in the list. */
  replaced: number[]
}

/** Pages: a book names what stands near, and lists its works at the end of a chapter or its own. */
const PART_REACH = 60
const BIBLIOGRAPHY_REACH = 60
const LONGEST_BIBLIOGRAPHY = 40

export class TextLinkFinder {
  /** By the page of the heading. */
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

  /** The nearest of that name. */
  async #findPart(pageIndex: number, name: string, job: Job): Promise<RectsPosition | undefined> {
    const count = await this.text.countPages()
    for (let distance = 0; distance <= PART_REACH; distance++) {
      for (const index of new Set([pageIndex + distance, pageIndex - distance])) {
        if (index < 0 || index >= count) continue
        const { parts } = await this.text.getLandmarks(index, job)
        const rects = parts.get(name) ?? parts.get(name.replace(/[a-z]$/, '')) // "Figure 3b"
        if (rects) return { pageIndex: index, rects }
      }
    }
    return undefined
  }

  /** That of the chapter, which follows; else that at the end of the document, or one before an appendix. */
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
    for (let index = first; index < Math.min(count, first + LONGEST_BIBLIOGRAPHY); index++) {
      const page = await this.text.getRunningPage(index, job).catch(() => undefined)
      if (!page) break // damaged
      pages.set(index, page)
      if (endsBibliography(page, index === first ? heading + 1 : 0)) break
    }
    return new Bibliography(pages, heading + 1)
  }
}

/** What has been found on a page, beside the links that it has already. */
class FoundLinks {
  readonly links: TextLinks = { parts: [], texts: [], entries: [], replaced: [] }

  constructor(private readonly own: readonly OwnLink[]) {}

  /** By their places in the list. */
  ownAt(rects: readonly Rect[]): number[] {
    return [...this.own.keys()].filter((index) => overlap(rects, this.own[index]?.rects ?? []))
  }

  /** The name in a caption leads nowhere. */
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

/** All that the mention names, or none: it may mean something else. */
function findEntries(bibliography: Bibliography, mention: LabelMention | AuthorMention): Entry[] {
  const findLabels = (labels: readonly string[]) => labels.map((label) => bibliography.findLabel(label))
  const entries =
    mention.kind === 'authors'
      ? mention.years.map((year) => bibliography.findWork(mention.names, year))
      : findLabels(findLabels(mention.neighbours).includes(undefined) ? [] : mention.labels)
  return entries.every((entry) => entry !== undefined) ? entries : []
}

const NEAR = 40 // points: links lead a little above the line

const leadsTo = (target: RectsPosition | undefined, entries: readonly Entry[]) =>
  entries.some(({ position }) => {
    const [from, to] = [target?.rects[0], position.rects[0]]
    return target?.pageIndex === position.pageIndex && from && to && Math.abs(from[1] - to[3]) < NEAR
  })
