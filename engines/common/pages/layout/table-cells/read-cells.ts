// Reads the cells of a table, if its rows and columns are clear.
import { maxBy, partition } from 'es-toolkit'
import {
  type Box,
  centerX,
  centerY,
  contains,
  grow,
  heightOf,
  holdsCenterOf,
  overlapX,
  widthOf,
} from '../../box'
import type { Block, Glyph, PageContent } from '../../model'
import { shareOf } from '../../statistics'
import { isProse } from '../segments'
import { readAlignedCells } from './aligned-cells'
import { readBorderedCells } from './bordered-cells'
import { findGrids } from './grids'

/** A table with more formulas is clearer as a picture. */
const MAX_MATH_SHARE = 0.7
/** A larger drawing is more than a bullet or a tick. */
const MAX_SIGN_EM = 2
/** How far a row without borders, like a head, may reach out of those with borders. */
const MAX_OUTER_ROW_EM = 2
/** The bar of a fraction fits the longer text above or below it as closely as this. */
const MAX_BAR_OFFSET_PT = 2

/** Returns the cells row by row, or undefined when they would be a guess. */
export function readCells(table: Block, { shapes, glyphs: all }: PageContent): Block['cells'] {
  const rules = shapes.filter((shape) => shape.kind === 'rule' && holdsCenterOf(grow(table, 3), shape))
  const glyphs = table.lines.flatMap((line) => line.glyphs)
  const prose = table.lines.flatMap((line) => line.segments).filter(isProse)
  const holdsDrawing = shapes.some(
    (shape) =>
      (shape.kind === 'drawing' || shape.kind === 'picture') &&
      Math.max(widthOf(shape), heightOf(shape)) > table.size * MAX_SIGN_EM &&
      contains(table, shape) &&
      // Sentences may lie on a watermark.
      !prose.some((segment) => holdsCenterOf(shape, segment)),
  )
  const holdsTurnedText = all.some(
    ({ direction, ...glyph }) => direction === 'sideways' && holdsCenterOf(table, glyph),
  )
  if (holdsDrawing || holdsTurnedText || holdsTallFormula(table, glyphs, rules)) return undefined
  const grid = maxBy(
    findGrids(rules).filter((one) => contains(grow(one, table.size * MAX_OUTER_ROW_EM), table)),
    ({ cells }) => cells.length,
  )
  const bordered = grid && readBorderedCells(grid, table)
  if (bordered) return { rows: bordered, isBordered: true }
  const rows = readAlignedCells(table, rules)
  return rows && { rows, isBordered: false }
}

/** Fractions, sums and matrices can't be written on one line. */
function holdsTallFormula({ lines }: Block, glyphs: readonly Glyph[], rules: readonly Box[]): boolean {
  const segments = lines.flatMap((line) => line.segments)
  const isWithin = (rule: Box, { top, bottom }: Box) => {
    const inset = (bottom - top) * 0.25
    return rule.top > top + inset && rule.bottom < bottom - inset
  }
  // The bar of a fraction is as wide as the longer of the texts above and below it, or stands within a line.
  const isBar = (rule: Box) => {
    if (widthOf(rule) < heightOf(rule)) return false
    if (segments.some((one) => overlapX(one, rule) > 0 && isWithin(rule, one))) return true
    const around = segments.filter(
      (one) => overlapX(one, rule) > 0 && Math.abs(centerY(one) - centerY(rule)) < one.size * 0.75,
    )
    const [above, below] = partition(around, (one) => centerY(one) < centerY(rule))
    return (
      above.length === 1 &&
      below.length === 1 &&
      Math.abs(Math.max(...around.map(widthOf)) - widthOf(rule)) < MAX_BAR_OFFSET_PT &&
      around.every((one) => Math.abs(centerX(one) - centerX(rule)) < MAX_BAR_OFFSET_PT)
    )
  }
  return (
    glyphs.some(({ font }) => font.hangs) ||
    shareOf(glyphs, ({ font }) => font.isMath) > MAX_MATH_SHARE ||
    rules.some(isBar)
  )
}
