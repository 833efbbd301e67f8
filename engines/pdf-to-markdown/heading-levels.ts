// Determines the level of each heading: by its number if it has one, such as "2.1", by the document's outline, or else by how
// prominent its type is.
import { uniq } from 'es-toolkit'
import { glyphsOf, rawTextOf } from '../common/pages/layout/roles'
import type { Block } from '../common/pages/model'
import { mostCommon, shareOf } from '../common/pages/statistics'

export interface HeadingLook {
  isTitle: boolean
  /** The size matters most, then capitals, weight, and upright type. */
  prominence: number
  /** 1 for "2", 2 for "2.1". */
  numberDepth?: number
  hasRomanNumber: boolean
  /** Counts from 1. Set for headings that the document's outline lists. */
  outlineDepth?: number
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

/** The title has level 1. If there is a title, sections begin at level 2. No level is skipped. */
export function headingLevels(found: readonly HeadingLook[]): number[] {
  // Below "II." and "A.", the number "1." stands for the third level, so numbers are ignored there.
  const isRoman = found.some(({ hasRomanNumber }) => hasRomanNumber)
  const numberDepthOf = ({ numberDepth }: HeadingLook) => (isRoman ? undefined : numberDepth)
  const chapters = found.filter((look) => look.outlineDepth && numberDepthOf(look) === 1)
  const depthOfChapters = mostCommon(chapters, ({ outlineDepth }) => outlineDepth) ?? 1
  const knownDepthOf = (look: HeadingLook) => {
    const numberDepth = numberDepthOf(look)
    // An outline may be flat or wrong, but "2.1" is always below "2".
    if (numberDepth && (numberDepth > 1 || !look.outlineDepth)) return depthOfChapters + numberDepth - 1
    return look.outlineDepth
  }

  const sections = found.filter(({ isTitle }) => !isTitle)
  const depths = new Map<number, number>()
  let depth = 0
  for (const prominence of uniq(sections.map((look) => look.prominence)).sort((a, b) => b - a)) {
    const known = sections.flatMap((look) =>
      look.prominence === prominence ? (knownDepthOf(look) ?? []) : [],
    )
    depth = known.length ? Math.min(...known) : depth + 1
    depths.set(prominence, depth)
  }
  return nest(
    found.map((look) => (look.isTitle ? 0 : (knownDepthOf(look) ?? depths.get(look.prominence) ?? 1))),
  )
}

/** Returns the level of each heading among those that it is below. */
function nest(depths: readonly number[]): number[] {
  // What stands above the title, like the name of a journal, is below it too.
  const above = depths.includes(0) ? [0] : []
  return depths.map((depth) => {
    while ((above.at(-1) ?? -1) >= depth) above.pop()
    above.push(depth)
    return Math.min(MAX_LEVEL, above.length)
  })
}
