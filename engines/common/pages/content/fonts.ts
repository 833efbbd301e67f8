// Tells whether a font is bold, italic, monospaced and so on. The flags in PDFs are unreliable, so the name of the font
// and the widths of its glyphs decide.
import { knownFonts } from '../../../../base/pdf/fonts/known-fonts'
import { sizeByWidth } from '../../../../base/pdf/fonts/real-size'
import type { DrawnGlyph, Font } from '../model'
import { median } from '../statistics'

const BOLD =
  /bold|black|heavy|demi|-medi|^(CM|SF|EC|LA)(SS)?BX|^(SF|EC|LA)(S[XO]|B[IL]|XC)\d|^CMB\d|^Lin\w+[TO][BZ]I?$|[-.]Bd?(It?)?$|-bol/i
const ITALIC =
  /ital|obli|slant|^(CM|SF|EC|LA)(BX)?(TI|SL)|^(SF|EC|LA)(S[IO]|B[IL])\d|^Lin\w+[TO][BZ]?I$|[-.](Bd?)?It?$/i
const MONO =
  /mono(?!type)|courier|consol|menlo|typewriter|^(CM|SF|EC|LA)(I|SL)?TT|^(SF|EC|LA)[SI]T\d|xtt|NimbusMon|SourceCode/i
const SANS =
  /sans|NimbusSan|helvet|arial|heros|calibri|verdana|tahoma|segoe|roboto|biolinum|^inter\b|lato|myriad|frutiger|gothic|hei|^(CM|SF|EC|LA)SS|^(SF|EC|LA)S[XIO]\d/i
const MATH =
  /math|^CM(MI|B?SY|EX)|^MS[AB]M|^EU[FRSE]|symbol|^r?n?[tp]xb?(mi|sy|ex)|^New[TP]XB?MI|^R?MT2?(MI|SY|EX)|^rsfs|^stmary|^wasy|^bbm|^dsrom|^esint|^yhcmex|MT-?Extra/i
const SMALL_CAPS = /caps|CSC\d|-SC$|^(SF|EC|LA)[CX]C\d/i
const HANGING = /^(yh)?cmex|extension|^[tp]xex|^MT2?EX|^esint/i
const NARROW_LETTER = /^[iljtfr.,]$/
const WIDE_LETTER = /^[a-eghkm-quwA-HM-Z]$/

export const PLAIN_FONT: Font = {
  isBold: false,
  isItalic: false,
  isMono: false,
  isSans: false,
  isMath: false,
  isSmallCaps: false,
  hangs: false,
}

/** `glyphs` are the ones that a page draws in the font. */
export function describeFont(fullName: string, glyphs: readonly DrawnGlyph[]): Font {
  const name = fullName.replace(/^[A-Z]{6}\+/, '')
  const isMath = MATH.test(name)
  return {
    isBold: BOLD.test(name),
    isItalic: ITALIC.test(name),
    isMono: !isMath && (MONO.test(name) || hasEvenWidths(glyphs)),
    isSans: SANS.test(name),
    isMath,
    isSmallCaps: SMALL_CAPS.test(name),
    hangs: HANGING.test(name),
  }
}

/** Returns the real type size at font size 1. */
export function emOf(fontName: string, glyphs: readonly DrawnGlyph[]): number {
  const size = sizeByWidth(median(glyphs.map(({ width }) => Math.abs(width))))
  if (size === 1) return 1
  const { sizes = [] } = knownFonts().find(({ name }) => name === fontName) ?? {}
  const exactSizes = glyphs.flatMap(({ code, width }) =>
    sizes[code]?.[0] ? Math.abs(width) / sizes[code][0] : [],
  )
  return exactSizes.length ? median(exactSizes) : size
}

function hasEvenWidths(glyphs: readonly DrawnGlyph[]): boolean {
  const narrow = glyphs.find(({ text }) => NARROW_LETTER.test(text))
  // In Chinese and Japanese fonts all Latin letters are half an em wide, which doesn't make them code.
  if (!narrow || narrow.width === 0.5) return false
  const wide = glyphs.filter(({ text }) => WIDE_LETTER.test(text))
  return wide.length > 3 && wide.every(({ width }) => Math.abs(width - narrow.width) < 0.002)
}
