// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Layer } from '../layer'
import { KeyInput } from './keys'
import type { PointerInput } from './pointer'

test('a text box keeps its plain keys, and passes shortcuts on to the reader', () => {
  const onKeyDown = vi.fn()
  const layer = { isTyping: true, host: { window, options: { onKeyDown } } } as unknown as Layer
  const input = new KeyInput(layer, {} as PointerInput)
  // The listener sits on the window, where it would otherwise outlive the test.
  onTestFinished(() => input.dispose())
  // 'a' and 'Delete' have no Ctrl or Meta and stay with the field. While typing, `#press` returns
  // before it needs anything else of the layer or the pointer.
  for (const press of [
    { key: 'a' },
    { key: 'f', ctrlKey: true },
    { key: 'Delete' },
    { key: 'w', metaKey: true },
  ])
    window.dispatchEvent(new KeyboardEvent('keydown', press))
  expect(onKeyDown.mock.calls.map(([event]) => event.key)).toEqual(['f', 'w'])
})
