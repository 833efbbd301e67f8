// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest'
import { refuseBrowserKeys } from '../../common/browser-keys'
import { openOutsideLink } from '../../common/outside-links'
import { connectFrameInput } from './frame-input'

// The spy records the address in place of the real function, so a row can tell a link opened
// outside from one handed to the listener.
vi.mock('../../common/outside-links', () => ({ openOutsideLink: vi.fn() }))

// The address is trimmed and its scheme compared without regard to case, so ` MAILTO:` still
// counts as mail. `javascript:` and `file:` have a scheme but not one that is let out, so both
// lists stay empty.
test.each([
  ['<a href="https://example.org/"><b>x</b></a>', ['https://example.org/'], []],
  ['<a href=" MAILTO:a@example.org"><b>x</b></a>', ['MAILTO:a@example.org'], []],
  ['<svg><a xlink:href="two.xhtml#end"><text>x</text></a></svg>', [], ['two.xhtml#end']],
  ['<a href="javascript:alert(1)"><b>x</b></a>', [], []],
  ['<a href="file:///etc/passwd"><b>x</b></a>', [], []],
])('a click on %s opens %j outside and %j inside', (markup, outside, inside) => {
  // The spy is shared by all rows and would still hold the calls of the row before.
  vi.mocked(openOutsideLink).mockClear()
  const frame = document.body.appendChild(document.createElement('iframe'))
  onTestFinished(() => frame.remove())
  const content = frame.contentDocument as Document
  content.body.innerHTML = markup
  const followed: string[] = []
  connectFrameInput(content, (address) => followed.push(address))

  const click = new MouseEvent('click', { bubbles: true, cancelable: true })
  // The click starts on a child of the link, so the link has to be found along the event's path.
  content.querySelector('b, text')?.dispatchEvent(click)
  // Also holds for the refused addresses: the click is cancelled before the scheme is looked at.
  expect(click.defaultPrevented).toBe(true)
  expect([vi.mocked(openOutsideLink).mock.calls.flat(), followed]).toEqual([outside, inside])
})

test.each([
  ['p', true],
  ['c', false],
])("Ctrl+%s inside a sealed frame is refused as one of the browser's keys: %s", (key, isRefused) => {
  const frame = document.body.appendChild(document.createElement('iframe'))
  onTestFinished(() => frame.remove())
  onTestFinished(refuseBrowserKeys(window))
  const content = frame.contentDocument as Document
  // The frame's listener dispatches a copy of the key event on the iframe element, from where it
  // bubbles to the outer window. If the copy is cancelled there, `dispatchEvent` returns false and
  // the original is cancelled too.
  connectFrameInput(content)
  const code = `Key${key.toUpperCase()}`
  const event = new KeyboardEvent('keydown', { key, code, ctrlKey: true, bubbles: true, cancelable: true })
  content.body.dispatchEvent(event)
  expect(event.defaultPrevented).toBe(isRefused)
})
