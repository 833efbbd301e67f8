// Breaks a paragraph into lines by the widths of its words. Typed arrays hold them, since a whole book is in memory.
import type { Word } from './words'

/** Shares of a blank by which the blanks of a justified line may be narrower or wider without being noticed. */
const MAX_SHRINK = 0.2
const USUAL_STRETCH = 0.6
/** The cost of a hyphen. A line whose blanks are stretched by the usual share has the cost 1. */
const HYPHEN_PENALTY = 0.7
/** A ragged line ends within a word only if more than this share of it would stay empty otherwise. */
const MAX_RAGGED_SHARE = 0.25

const BREAKS = ['none', 'free', 'hyphen'] as const

export class MeasuredText {
  readonly length: number
  readonly #widths: Float32Array
  readonly #blanks: Float32Array
  /** How far each word may stand out at the end of a line. */
  readonly #hangs: Float32Array
  readonly #breaks: Uint8Array

  constructor(
    words: readonly Word[],
    private readonly hyphenWidth: number,
  ) {
    this.length = words.length
    this.#widths = Float32Array.from(words, ({ width }) => width)
    this.#blanks = Float32Array.from(words, ({ blankWidth }) => blankWidth)
    this.#hangs = Float32Array.from(words, ({ hang }) => hang)
    this.#breaks = Uint8Array.from(words, ({ breakBefore }) => BREAKS.indexOf(breakBefore))
  }

  /** Returns the index of the first word that stands on the next line. */
  endOfLine(start: number, width: number, isJustified: boolean): number {
    let [used, blanks] = [0, 0]
    let [best, bestCost] = [start, Infinity]
    for (let at = start; at < this.length; at++) {
      const kind = at > start ? (this.#breaks[at] as number) : 0
      if (kind) {
        const isHyphen = BREAKS[kind] === 'hyphen'
        const spare = width - used + (this.#hangs[at - 1] as number) - (isHyphen ? this.hyphenWidth : 0)
        const cost = isJustified
          ? costOfJustified(spare, blanks, isHyphen)
          : costOfRagged(spare, width, isHyphen)
        if (cost <= bestCost) [best, bestCost] = [at, cost]
      }
      const blank = at > start ? (this.#blanks[at] as number) : 0
      used += (this.#widths[at] as number) + blank
      blanks += blank
      if (used - (this.#hangs[at] as number) > width + (isJustified ? blanks * MAX_SHRINK : 0.01))
        return best > start ? best : Math.max(at, start + 1)
    }
    return this.length
  }
}

/** Returns how far the blanks are from their usual width. Without blanks, a fuller line costs less. */
function costOfJustified(spare: number, blanks: number, isHyphen: boolean): number {
  if (spare < -blanks * MAX_SHRINK) return Infinity
  const stretch = spare < 0 ? -spare / MAX_SHRINK : spare / USUAL_STRETCH
  return stretch / (blanks || 1) + (isHyphen ? HYPHEN_PENALTY : 0)
}

function costOfRagged(spare: number, width: number, isHyphen: boolean): number {
  if (spare < -0.01) return Infinity
  return spare / width + (isHyphen ? MAX_RAGGED_SHARE : 0)
}
