// The type of a document's running text, which tells headings and notes from it.
import { maxBy } from 'es-toolkit'
import type { Segment } from '../model'
import { roundTo } from '../statistics'
import type { PageText } from './margins'

export interface BodyType {
  size: number
  isBold: boolean
}

const DEFAULT_SIZE_PT = 10
const MIN_BOLD_SHARE = 0.6

export class BodyTypeCounter implements BodyType {
  readonly #weights = new Map<number, number>()
  #total = 0
  #bold = 0

  get size(): number {
    return maxBy([...this.#weights], ([, weight]) => weight)?.[0] ?? DEFAULT_SIZE_PT
  }

  get isBold(): boolean {
    return this.#bold > this.#total * MIN_BOLD_SHARE
  }

  /**
   * What other pages repeat counts less, since on slides it is often more than the text. So do numbers, like those of the lines
   * of a long listing.
   */
  add(page: PageText, others: readonly PageText[] = []) {
    const keyOf = ({ text, size }: Segment) => `${Math.round(size)} ${text}`
    const repeated = new Set(others.flatMap(({ segments }) => segments.map(keyOf)))
    for (const segment of page.segments) {
      const isText = /\p{L}/u.test(segment.text) && !repeated.has(keyOf(segment))
      const weight = isText ? 1 : 0.1
      for (const { size, font } of segment.glyphs)
        this.#count(size, font.isBold, font.isMono ? weight / 10 : weight)
    }
  }

  /** Code counts less too, since it is often smaller than the text and fills more of some pages. */
  #count(size: number, isBold: boolean, weight: number) {
    const key = roundTo(size, 0.1)
    this.#weights.set(key, (this.#weights.get(key) ?? 0) + weight)
    this.#total += weight
    if (isBold) this.#bold += weight
  }
}
