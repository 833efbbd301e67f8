// Reads the look of a paragraph from the glyphs of its source.
import { sumBy } from 'es-toolkit'
import { widthOf } from '../../common/pages/box'
import { glyphsOf } from '../../common/pages/layout/roles'
import type { Block, BlockKind } from '../../common/pages/model'
import { mostCommon, shareOf } from '../../common/pages/statistics'
import type { Look } from '../model'

const MAX_SAMPLE_LETTERS = 60

export function lookOf(block: Block): Look {
  const all = glyphsOf(block)
  const words = all.filter(({ font, text }) => !font.isMath && !font.isMono && /[\p{L}\p{N}]/u.test(text))
  const glyphs = words.length ? words : all
  const fontName = mostCommon(glyphs, ({ source }) => source?.run.fontName) ?? ''
  const letters = glyphs
    .filter(({ text, source }) => source?.run.fontName === fontName && /^[a-z]$/.test(text))
    .slice(0, MAX_SAMPLE_LETTERS)
  const isHeavy = shareOf(glyphs, ({ font }) => font.isBold) > 0.7
  const isMedium = isHeavy && /medium/i.test(fontName)
  return {
    size: block.size,
    color: mostCommon(glyphs, ({ color }) => color) ?? '#000000',
    isBold: isHeavy && !isMedium,
    isMedium,
    isItalic: shareOf(glyphs, ({ font }) => font.isItalic) > 0.7,
    isSans: shareOf(glyphs, ({ font }) => font.isSans) > 0.5,
    isHeading: block.kind === 'title' || block.kind === 'heading',
    fontName,
    sample: {
      letters: letters.map(({ text }) => text).join(''),
      widthEm: sumBy(letters, (letter) => widthOf(letter) / letter.size),
    },
  }
}

/**
 * A medium weight looks more like the regular one than like bold headings. In a document without those it is what makes
 * a text stand out, so it becomes bold.
 */
export function emphasizeMedium(texts: readonly { kind: BlockKind; look: Look }[]) {
  const hasBoldHeadings = texts.some(({ kind, look }) => kind === 'heading' && look.isBold)
  if (hasBoldHeadings || shareOf(texts, ({ look }) => look.isMedium) > 0.5) return
  for (const { look } of texts) look.isBold ||= look.isMedium
}
