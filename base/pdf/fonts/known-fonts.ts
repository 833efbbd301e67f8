// TeX's fonts with the characters and sizes of their glyphs.
import { once } from 'es-toolkit'
import { DESIGNS, type Design } from './designs'
import { ENCODINGS } from './encodings'

/** The width of a glyph, and the lower and upper edge of its ink. */
export type GlyphSize = readonly [width: number, bottom: number, top: number]

export interface KnownFont {
  name: string
  /** By code. */
  characters: readonly string[]
  /** By code, in units of the font size. */
  sizes: readonly (GlyphSize | undefined)[]
}

const BLANK = ' '
const EUROPEAN_DESIGN = 'ECRM1000'

/** The quotes of typewriter fonts are curly, but mostly stand in code. */
const CODE_QUOTES: Record<string, string> = { '’': "'", '‘': '`' }

/** Text fonts that also exist in the encoding for European languages. Their smaller sizes are hardly ever used in it. */
const HAS_EUROPEAN_EDITION = /^CM(R1\d|SL10|BX1\d|TI10|SS10|TT10|CSC10)$/

/** How wide the letters of the roman font for titles are beside those for text, which are as high. */
const TITLE_FONT_WIDTH = 0.918

export const knownFonts = once((): KnownFont[] => {
  const designs = Object.entries(DESIGNS).map(([name, design]) => toFont(name, design))
  // Slanted letters are as wide and as high as upright ones, which are found first.
  const fonts = designs.flatMap((font) =>
    font.name === 'CMR10' ? [font, toTitleFont(font), { ...font, name: 'CMSL10' }] : font,
  )
  const european = fonts.find(({ name }) => name === EUROPEAN_DESIGN) as KnownFont
  const editions = fonts.filter(({ name }) => HAS_EUROPEAN_EDITION.test(name))
  return [...fonts, ...editions.map((font) => toEuropean(font, european))].map((font) =>
    font.name.includes('TT') ? withCodeQuotes(font) : font,
  )
})

const withCodeQuotes = (font: KnownFont): KnownFont => ({
  ...font,
  characters: font.characters.map((character) => CODE_QUOTES[character] ?? character),
})

function toFont(name: string, { encoding, sizes }: Design): KnownFont {
  const measured = sizes.split(',').map((size) =>
    size
      .trim()
      .split(' ')
      .map((part) => Number(part) / 100),
  )
  const characters = [...ENCODINGS[encoding].join('')]
  let next = 0
  return {
    name,
    characters,
    sizes: characters.map((character) =>
      character === BLANK ? undefined : (measured[next++] as unknown as GlyphSize),
    ),
  }
}

const toTitleFont = (font: KnownFont): KnownFont => ({
  ...font,
  name: 'CMR17',
  sizes: font.sizes.map((size) => size && [size[0] * TITLE_FONT_WIDTH, size[1], size[2]]),
})

/**
 * Returns the edition of a font for European languages, which has the same letters at other codes. `european` shows how
 * much an accent adds to a letter.
 */
function toEuropean(font: KnownFont, european: KnownFont): KnownFont {
  const sizeIn = ({ characters, sizes }: KnownFont, character = '') => sizes[characters.indexOf(character)]
  return {
    name: font.name.replace('CM', 'EC'),
    characters: european.characters,
    sizes: european.sizes.map((size, code) => {
      const [letter] = european.characters[code]?.normalize('NFD') ?? ''
      const [own, plain] = [sizeIn(font, letter), sizeIn(european, letter)]
      if (!size || !own || !plain) return size
      return [size[0] + own[0] - plain[0], size[1] + own[1] - plain[1], size[2] + own[2] - plain[2]]
    }),
  }
}
