// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { placeTextSides } from './text-sides'

test('in a table from right to left, the outer border of a cell stays outside', () => {
  // The widths run top, right, bottom, left, so the cell starts with 4px on the left and 2px on
  // the right.
  const borders = 'border-style: solid; border-color: red; border-width: 1px 2px 1px 4px'
  document.body.innerHTML = '<table style="direction: rtl"></table>'
  const cell = Object.assign(document.createElement('td'), { style: `${borders}; padding-left: 3px` })
  // The row is built by script because the HTML parser would wrap it in a tbody, and
  // placeTextSides looks for rows directly under the table.
  const row = document.createElement('tr')
  row.append(cell)
  document.querySelector('table')?.append(row)
  placeTextSides(document.body)
  const { borderLeftWidth, borderRightWidth, paddingLeft, paddingRight } = cell.style
  expect([borderLeftWidth, borderRightWidth, paddingLeft, paddingRight]).toEqual(['2px', '4px', '', '3px'])
})
