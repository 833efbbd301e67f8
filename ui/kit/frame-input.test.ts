// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest'
import { refuseBrowserKeys } from '../common/browser-keys'
import { connectFrameInput } from './frame-input'

// `refuseBrowserKeys` is attached to the outer window only, while the key is pressed in the
// frame's document. The row with `p` therefore passes only if the press is handed on and its
// refusal carried back to the original event.
test.each([
  ['p', true],
  ['c', false],
])("Ctrl+%s inside a sealed frame is refused as one of the browser's keys: %s", (key, isRefused) => {
  const frame = document.body.appendChild(document.createElement('iframe'))
  onTestFinished(() => frame.remove())
  onTestFinished(refuseBrowserKeys(window))
  const content = frame.contentDocument as Document
  connectFrameInput(content)
  const code = `Key${key.toUpperCase()}`
  // Without `cancelable`, `defaultPrevented` would stay false whatever the listeners do.
  const event = new KeyboardEvent('keydown', { key, code, ctrlKey: true, bubbles: true, cancelable: true })
  content.body.dispatchEvent(event)
  expect(event.defaultPrevented).toBe(isRefused)
})
