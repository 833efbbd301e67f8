// Takes down the glyphs of a page while the engine reads its text.

/** What the engine knows about text that it is reading. */
export interface EngineTextState {
  font: EngineFont
  fontSize: number
  /** Horizontal stretching. */
  textHScale: number
}

export interface EngineFont {
  name?: string
  /** Shares of the font size; 0 or missing in many fonts. */
  ascent?: number
  descent?: number
  vertical?: boolean
}

export type EngineMatrix = [a: number, b: number, c: number, d: number, e: number, f: number]

export interface Glyph {
  text: string
  /** Maps the square of the font size to the page. */
  matrix: EngineMatrix
  /** Along the line, as a share of the font size. */
  advance: number
  font: EngineFont
}

/** A blank or a line end that the engine found between glyphs; no glyph lies there. */
export type Gap = ' ' | '\n'

/** The engine's own way of bringing text into its order. */
export type EngineOrder = (text: string, level: number, isVertical: boolean) => unknown

type Reversal = [start: number, end: number]
let reversals: Reversal[] | null = null

/** The engine has reversed a part of the text that it is ordering. */
export function noteReversal(start: number, end: number) {
  reversals?.push([start, end])
}

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/

export class GlyphCollector {
  /** In reading order. */
  readonly content: (Glyph | Gap)[] = []
  /** What the engine will order together. */
  #item: (Glyph | Gap)[] = []

  /** `orderText` is the engine's own, so that our order is that of its text layer. */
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
      this.endItem(false) // a line end is reported before the item that it ends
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

  /** The engine counts by units of UTF-16, of which a glyph may have several. */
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
