import { expect, test } from 'vitest'
import { escapePrices, toDollarSigns } from './formulas'

test.each([
  ['\\(x^2\\) and \\( y \\)', '$x^2$ and $y$'],
  ['\\[\n\\frac{a}{b}\n\\]', '$$\\frac{a}{b}$$'],
  ['It costs $5 here and $10 there.', 'It costs \\$5 here and \\$10 there.'],
  ['From $5-$10, or $x$ for $y_1$', 'From \\$5-\\$10, or $x$ for $y_1$'],
  ['`\\(x\\)` costs $5 and `$5`', '`\\(x\\)` costs \\$5 and `$5`'],
  ['```tex\n\\(x\\) $5 $6\n```\n$$\nx\n$$', '```tex\n\\(x\\) $5 $6\n```\n$$\nx\n$$'],
  ['a \\$5 note (not \\(open', 'a \\$5 note (not \\(open'],
])('%j is read as %j', (markdown, meant) => {
  expect(escapePrices(toDollarSigns(markdown))).toBe(meant)
})
