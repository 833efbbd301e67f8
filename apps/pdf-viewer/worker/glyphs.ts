// Collects the glyphs of a page while the engine reads its text.

/** The engine's state while it reads text. */
export interface EngineTextState {
  font: EngineFont
  fontSize: number
  /** The horizontal scale. */
  textHScale: number
}

export interface EngineFont {
  name?: string
  /** As shares of the font size. Many fonts have 0 or no value. */
  ascent?: number
  descent?: number
  vertical?: boolean
}

export type EngineMatrix = [a: number, b: number, c: number, d: number, e: number, f: number]

export interface Glyph {
  text: string
  /** Maps coordinates within the glyph, in units of the font size, to the page. */
  matrix: EngineMatrix
  /** The width along the line, as a share of the font size. */
  advance: number
  font: EngineFont
}

/** A blank or line end that the engine has found between glyphs. It has no glyph of its own. */
export type Gap = ' ' | '\n'

/** The engine's function that puts right-to-left text in order. */
export type EngineOrder = (text: string, level: number, isVertical: boolean) => unknown

type Reversal = [start: number, end: number]
let reversals: Reversal[] | null = null

/** The engine calls this when it reverses a part of the text that it puts in order. */
export function noteReversal(start: number, end: number) {
  reversals?.push([start, end])
}

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/

export class GlyphCollector {
  /** In reading order. */
  readonly content: (Glyph | Gap)[] = []
  /** The current text item. The engine puts each item in order as a whole. */
  #item: (Glyph | Gap)[] = []

  /** `orderText` is the engine's own function, so that the order is the same as in its text layer. */
  constructor(private readonly orderText: EngineOrder) {}

  addGlyph(matrix: EngineMatrix, width: number, height: number, text: string, state: EngineTextState) {
    const { font, fontSize, textHScale } = state
    const advance = font.vertical ? height / fontSize : width / (fontSize * textHScale)
    this.#item.push({ text, matrix, advance, font })
  }

  addExtraChar(gap: Gap, isBeforeLastGlyph = false) {
    if (isBeforeLastGlyph) {
      this.#item.splice(-1, 0, gap)
    } else if (gap === ' ' && this.#item.length) {
      this.#item.push(gap)
    } else {
      this.endItem(false) // The engine reports a line end before the end of its item.
      this.content.push(gap)
    }
  }

  endItem(isVertical: boolean) {
    const item = this.#item
    if (!item.length) return
    this.#item = []
    const isMirrored = !isVertical && item.some((part) => RIGHT_TO_LEFT.test(textOf(part)))
    for (const part of isMirrored ? this.#reorder(item) : item) this.content.push(part)
  }

  /** Puts the item in the engine's order. The engine counts UTF-16 units, of which a glyph can have several. */
  #reorder(item: (Glyph | Gap)[]) {
    const turns: Reversal[] = []
    reversals = turns
    this.orderText(item.map(textOf).join(''), -1, false)
    reversals = null
    const units = item.flatMap((part, index) => Array.from({ length: textOf(part).length }, () => index))
    for (const [start, end] of turns) {
      const reversed = units.slice(start, end).reverse()
      units.splice(start, reversed.length, ...reversed)
    }
    return units
      .filter((index, place) => index !== units[place - 1])
      .map((index) => item[index] as Glyph | Gap)
  }
}

const textOf = (part: Glyph | Gap) => (typeof part === 'string' ? part : part.text)
