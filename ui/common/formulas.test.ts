import { expect, test } from 'vitest'
import { findFormulas, toDollarSigns } from './formulas'

test.each([
  ['\\(x^2\\) and \\( y \\)', '$x^2$ and $y$'],
  ['\\[\n\n\\frac{a}{b}\n\\]', '$$\\frac{a}{b}$$'],
  ['\\[\nx_1% first\n+ y\n\\]', '$$x_1 + y$$'],
  ['> \\[\n> a\n> > b\n> \\]\n> c', '> $$a > b$$\n> c'],
  ['`\\(x\\)` costs $5 and `$5`', '`\\(x\\)` costs $5 and `$5`'],
  ['```tex\n\\(x\\) $5 $6\n```\n$$\nx\n$$', '```tex\n\\(x\\) $5 $6\n```\n$$\nx\n$$'],
  ['a \\$5 note (not \\(open', 'a \\$5 note (not \\(open'],
])('%j is read as %j', (markdown, meant) => {
  expect(toDollarSigns(markdown)).toBe(meant)
})

test.each([
  ['It costs $5 here and $10 there.', []],
  ['From $5-$10, or $x$ for $y_1$', ['$x$', '$y_1$']],
  ['For $20 you get one ($x$), or $2 + 3$, the $2$nd', ['$x$', '$2 + 3$', '$2$']],
  ['价格为$20，其中$\\beta$为折扣，设$2 + 3$为上限', ['$\\beta$', '$2 + 3$']],
  ['Tickets $3 each,\n20% off, families 10$ a day', []],
  ['成人$3，家庭\\*10$ 一天，$2 + x^3$', ['$2 + x^3$']],
  ['At $3 each\\& 10$, $0 < rate < 1$, $1，2$', ['$0 < rate < 1$', '$1，2$']],
  ['A plate of $3 \\times 4$cm', ['$3 \\times 4$']],
])('the formulas in %j are %j', (text, formulas) => {
  expect(findFormulas(text).map(({ source }) => source)).toEqual(formulas)
})
