/*
 * Checks that `makeCut` fills the bar of a fraction with the colour of the nearest glyph, measured
 * between centres, and not with that of the last glyph.
 */
import { expect, test } from 'vitest'
import type { DrawnGlyph, Glyph } from '../../common/pages/model'
import { makeCut } from './cuts'
import type { RemovedGlyph } from './text-remover'

test('the bar of a fraction has the colour of the letters beside it, not that of a blue number at the end', () => {
  const removed = new WeakMap<DrawnGlyph, RemovedGlyph>()
  const glyphAt = (left: number, top: number, color: string) => {
    const source = { matrix: [10, 0, 0, 10, left, top], run: {} } as unknown as DrawnGlyph
    removed.set(source, { font: {}, hexCode: '41' } as unknown as RemovedGlyph)
    return { left, top, right: left + 5, bottom: top + 10, color, source } as Glyph
  }
  const glyphs = [glyphAt(10, 0, '#000000'), glyphAt(10, 12, '#000000'), glyphAt(60, 6, '#0000ff')]
  // The bar's centre is (12.5, 11.25). The black glyphs are 6.25 and 5.75 away, the blue one 50.
  const rules = [{ left: 10, right: 15, top: 11, bottom: 11.5 }]
  const frame = { matrix: [1, 0, 0, 1, 0, 0], width: 100, height: 100 } as never
  expect(makeCut(glyphs, 20, { frame, rules, removed })?.rules).toMatch(/^0 0 0 rg .* re f$/)
})
