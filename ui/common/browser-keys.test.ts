// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest'
import { refuseBrowserKeys } from './browser-keys'

test.each([
  { key: 'f', isStopped: false, isRefused: true },
  { key: 'p', isStopped: true, isRefused: true },
  { key: '+', isStopped: false, isRefused: true },
  { key: 'c', isStopped: false, isRefused: false },
])('Ctrl+$key reaches our listeners first (stopped there: $isStopped)', ({ key, isStopped, isRefused }) => {
  // The disposer runs after each case, so that listeners on the shared window don't add up.
  onTestFinished(refuseBrowserKeys(window))
  const field = document.body.appendChild(document.createElement('input'))
  let arrivedUntouched = false
  field.addEventListener('keydown', (event) => {
    arrivedUntouched = !event.defaultPrevented
    // Now the event never gets back up to the window. The refusal must come from the listener that
    // was added to this field during the capture phase, which runs after this one.
    if (isStopped) event.stopPropagation()
  })
  // Without `cancelable`, `preventDefault` would have no effect.
  const press = new KeyboardEvent('keydown', {
    key,
    code: `Key${key.toUpperCase()}`,
    ctrlKey: true,
    bubbles: true,
    cancelable: true,
  })
  field.dispatchEvent(press)
  expect([arrivedUntouched, press.defaultPrevented]).toEqual([true, isRefused])
})
