// The glyphs of Arabic, Hindi and Thai are ligatures and variants, in another order than their characters, and spell
// no searchable text. So the characters are laid over them invisibly, as in a recognised scan.
import type { PDFContext, PDFRef } from '@cantoo/pdf-lib'
import { groupBy, sumBy } from 'es-toolkit'
import { writeNumbers } from '../rewrite/content-stream'
import type { Cut } from '../rewrite/cuts'
import { writeCharacterMap } from './character-maps'

/** A font with codes of one byte has room for so many characters, without the codes of control characters. */
const [FIRST_CODE, CODES_PER_FONT] = [33, 220]
const LETTER_WIDTH_EM = 0.5

const widthEmOf = (character: string) => (/[\p{Mn}\p{Cf}]/u.test(character) ? 0 : LETTER_WIDTH_EM)

export class HiddenText {
  readonly #codes = new Map<string, { font: PDFRef; code: string }>()
  #font?: PDFRef

  constructor(private readonly context: PDFContext) {}

  /** Returns the invisible text, which has one direction, stretched to the width of the visible glyphs. */
  cutOf(text: string, direction: 'ltr' | 'rtl', { width, size }: { width: number; size: number }): Cut {
    const characters = direction === 'rtl' ? [...text].reverse() : [...text]
    const stretch = width / (sumBy(characters, widthEmOf) || 1)
    const glyphs: Cut['glyphs'] = []
    let x = 0
    for (const character of characters) {
      const { font, code } = this.#codeOf(character)
      const last = glyphs.at(-1)
      if (last?.font === font) last.operators = last.operators.replace(/> Tj$/, `${code}> Tj`)
      else
        glyphs.push({
          font,
          size,
          left: x,
          operators: `3 Tr ${writeNumbers([stretch / size, 0, 0, -1, x, 0])} Tm <${code}> Tj`,
        })
      x += widthEmOf(character) * stretch
    }
    return { left: 0, width, glyphs, rules: '' }
  }

  /** Must be called after the last `cutOf`, when all characters are known. */
  writeFonts() {
    const { context } = this
    for (const entries of Object.values(groupBy([...this.#codes], ([, { font }]) => font.toString()))) {
      const map = writeCharacterMap(entries.map(([character, { code }]) => [code, character]))
      const font = context.obj({
        Type: 'Font',
        Subtype: 'Type1',
        BaseFont: 'Helvetica',
        FirstChar: FIRST_CODE,
        LastChar: FIRST_CODE + entries.length - 1,
        Widths: entries.map(([character]) => widthEmOf(character) * 1000),
        ToUnicode: context.register(context.flateStream(map)),
      })
      context.assign(entries[0]?.[1].font as PDFRef, font)
    }
  }

  #codeOf(character: string) {
    const known = this.#codes.get(character)
    if (known) return known
    const index = this.#codes.size % CODES_PER_FONT
    if (!this.#font || index === 0) this.#font = this.context.nextRef()
    const added = { font: this.#font, code: (FIRST_CODE + index).toString(16) }
    this.#codes.set(character, added)
    return added
  }
}
