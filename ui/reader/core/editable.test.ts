// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { moveFocusLater } from './editable'

test('a late move of the focus leaves it in a field that the user has entered meanwhile', () => {
  vi.useFakeTimers()
  const field = document.body.appendChild(document.createElement('input'))
  const [overtaken, fromField] = [vi.fn(), vi.fn()]
  moveFocusLater(overtaken)
  // The body had the focus when the first move was planned, so the field now blocks it. The second
  // move starts from the field itself, which counts as no change.
  field.focus()
  moveFocusLater(fromField)
  vi.runAllTimers()
  vi.useRealTimers()
  expect(overtaken).not.toHaveBeenCalled()
  expect(fromField).toHaveBeenCalled()
})
