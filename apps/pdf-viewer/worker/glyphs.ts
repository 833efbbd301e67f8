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

export class GlyphCollector {
  /** In the order in which the page describes them. */
  readonly content: (Glyph | Gap)[] = []

  addGlyph(matrix: EngineMatrix, width: number, height: number, text: string, state: EngineTextState) {
    const { font, fontSize, textHScale } = state
    const advance = font.vertical ? height / fontSize : width / (fontSize * textHScale)
    this.content.push({ text, matrix, advance, font })
  }

  addExtraChar(gap: Gap, isBeforeLastGlyph = false) {
    this.content.splice(this.content.length - Number(isBeforeLastGlyph), 0, gap)
  }
}
