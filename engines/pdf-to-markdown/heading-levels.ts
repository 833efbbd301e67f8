// Determines the level of each heading: by its number if it has one, such as "2.1", or else by how prominent its type is.
import { uniq } from 'es-toolkit'
import { glyphsOf, rawTextOf } from '../common/pages/layout/roles'
import type { Block } from '../common/pages/model'
import { shareOf } from '../common/pages/statistics'

export interface HeadingLook {
  isTitle: boolean
  /** The size matters most, then capitals, weight, and upright type. */
  prominence: number
  /** 1 for "2", 2 for "2.1". */
  numberDepth?: number
  hasRomanNumber: boolean
}

const MAX_LEVEL = 6

export function lookOf(block: Block): HeadingLook {
  const text = rawTextOf(block)
  const glyphs = glyphsOf(block)
  const traits = [
    shareOf(text.match(/[\p{Lu}\p{Ll}]/gu) ?? [], (letter) => /\p{Lu}/u.test(letter)) > 0.8,
    shareOf(glyphs, ({ font }) => font.isBold) > 0.5,
    shareOf(glyphs, ({ font }) => font.isItalic) < 0.7,
  ]
  const number = /^(?:\d+(?:\.\d+)*|[A-Z](?:\.\d+)+)(?=\.?\s)/.exec(text)?.[0]

  return {
    isTitle: block.kind === 'title',
    prominence: traits.reduce((sum, trait) => sum * 2 + Number(trait), Math.round(block.size * 2)),
    numberDepth: number?.split('.').length,
    hasRomanNumber: /^(II|IV)I*\.\s/.test(text),
  }
}

/** The title has level 1. If there is a title, sections begin at level 2. */
export function headingLevels(found: readonly HeadingLook[]): number[] {
  // Below "II." and "A.", the number "1." stands for the third level, so numbers are ignored there.
  const isRoman = found.some(({ hasRomanNumber }) => hasRomanNumber)
  const looks = isRoman ? found.map((look) => ({ ...look, numberDepth: undefined })) : found
  const sections = looks.filter(({ isTitle }) => !isTitle)
  const depths = new Map<number, number>()
  let depth = 0
  for (const prominence of uniq(sections.map((look) => look.prominence)).sort((a, b) => b - a)) {
    const numbered = sections.flatMap((look) =>
      look.prominence === prominence ? (look.numberDepth ?? []) : [],
    )
    depth = numbered.length ? Math.min(...numbered) : depth + 1
    depths.set(prominence, depth)
  }
  const offset = sections.length < looks.length ? 1 : 0
  return looks.map(({ isTitle, prominence, numberDepth }) =>
    isTitle ? 1 : Math.min(MAX_LEVEL, offset + (numberDepth ?? depths.get(prominence) ?? 1)),
  )
}
