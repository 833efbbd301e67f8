/*
 * Checks by contrast ratios that pens and highlights stay legible behind the dark filter, first
 * for black on white, then for each colour offered.
 */
import { expect, test } from 'vitest'
import { getAnnotationExportColor, hexToRgbArray } from '../../../../base/pdf/colors'
import { ANNOTATION_COLORS, EXTRA_INK_AND_TEXT_COLORS } from '../../constants'
import { contrastOnDarkPage } from './dark-page'
import { penColor } from './marks'

// Black is filtered to 0.89 and white to 0.11 in every channel. Precision 0 accepts a difference
// below 0.5.
test('the filter is modelled as the browser applies it', () => {
  expect(contrastOnDarkPage([0, 0, 0], [1, 1, 1])).toBeCloseTo(13.3, 0) // #e3e3e3 on #1c1c1c
})

test.each([...ANNOTATION_COLORS, ...EXTRA_INK_AND_TEXT_COLORS].map(([, color]) => color))(
  'on a dark page one can read what is written in %s, and what it highlights',
  (color) => {
    expect(contrastOnDarkPage(hexToRgbArray(penColor(color, true)), [1, 1, 1])).toBeGreaterThanOrEqual(4.5)
    if (color === '#000000') return // Highlights cannot be black.
    const highlightedPaper = getAnnotationExportColor({ type: 'highlight', color })
    // Here the paper takes the highlight's colour and the writing on it is black.
    expect(contrastOnDarkPage([0, 0, 0], highlightedPaper)).toBeGreaterThanOrEqual(4.5)
  },
)
