// @vitest-environment jsdom
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { KeptSelection } from './kept-selection'

afterEach(cleanup)

const grow = (text: string) => (
  <KeptSelection>
    <p>{text}</p>
  </KeptSelection>
)

test.each([
  ['stays while the text grows', 'One two three', 'two'],
  ['is gone with its text', 'One', ''],
])('what is selected %s', (_, next, selected) => {
  const { container, rerender } = render(grow('One two'))
  const text = container.querySelector('p')?.firstChild as Text
  // Offsets 4 to 7 of “One two” cover “two”, and they still do in “One two three”. In “One” the
  // offset 7 lies past the length of 3, so nothing is restored and the selection reads as empty.
  getSelection()?.setBaseAndExtent(text, 4, text, 7)
  rerender(grow(next))
  expect(String(getSelection())).toBe(selected)
})
