// @vitest-environment jsdom
import { cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { useNoBrowserGestures } from './browser-gestures'

// Unmounting also removes the listeners on `window`, which would otherwise reach into the next
// test.
afterEach(cleanup)

function Page() {
  useNoBrowserGestures()
  return (
    <>
      <button type="button">Button</button>
      <input aria-label="Field" />
      <p>Text</p>
    </>
  )
}

/**
 * `fireEvent` returns false if a listener prevented the default, so true means that the browser's
 * menu would open.
 */
const opensMenu = (element: HTMLElement) => fireEvent.contextMenu(element)

test('only fields and selected text have the menu of the browser', () => {
  render(<Page />)
  expect(opensMenu(screen.getByRole('button'))).toBe(false)
  expect(opensMenu(screen.getByLabelText('Field'))).toBe(true)
  const text = screen.getByText('Text')
  expect(opensMenu(text)).toBe(false)
  getSelection()?.selectAllChildren(text)
  expect(opensMenu(text)).toBe(true)
  // The text is still selected here, but the selection does not touch the button.
  expect(opensMenu(screen.getByRole('button'))).toBe(false)
})

test('the wheel scrolls and never enlarges the window', () => {
  render(<Page />)
  const text = screen.getByText('Text')
  const turnsFreely = (ctrlKey: boolean) => {
    const event = createEvent.wheel(text)
    Object.defineProperty(event, 'ctrlKey', { value: ctrlKey })
    return fireEvent(text, event)
  }
  // Only this key press attaches the wheel listener. It then refuses the turn with Ctrl and lets
  // the one without pass.
  fireEvent.keyDown(text, { key: 'Control', ctrlKey: true })
  expect([turnsFreely(true), turnsFreely(false)]).toEqual([false, true])
  // The event carries no `ctrlKey`, so the wheel listener is removed again.
  fireEvent.keyUp(text, { key: 'Control' })
  expect(turnsFreely(false)).toBe(true)
})
