// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getCodeCombination, getKeyCombination } from './key-combination'
import { KeyboardManager } from './keyboard-manager'
import type { Reader } from './reader'
import { annotation } from './testing'

/**
 * All tests share one window, on which each manager listens. A manager left over from one test
 * would react to the keys of the next.
 */
const keyboards: KeyboardManager[] = []
beforeEach(() => {
  // The manager escapes ids for its selectors. Where the environment has no `CSS`, returning the
  // text unchanged is enough for an id such as "a".
  globalThis.CSS ??= { escape: (text: string) => text } as typeof CSS
})
afterEach(() => {
  // `splice(0)` empties the list while handing out its content, so no manager is destroyed a
  // second time after a later test.
  for (const keyboard of keyboards.splice(0)) keyboard.destroy()
})

/** Creates a reader with one annotation, which was selected on its page. */
function openReader(fields: Partial<Record<keyof Reader, unknown>> = {}) {
  const root = document.createElement('div')
  // Events inside the root reach the listeners of the window only while the root is part of the
  // document.
  document.body.append(root)
  const zoomIn = vi.fn()
  const reader = {
    isShown: true,
    options: { root },
    state: { annotations: [annotation('a')], selectedAnnotationIDs: ['a'] },
    manager: { get: () => annotation('a') },
    view: { zoomIn },
    annotationSelectionTriggeredFromView: true,
    deleteAnnotations: vi.fn(async () => {}),
    toggleFindPopup: vi.fn(),
    focusView: vi.fn(),
    ...fields,
  }
  const keyboard = new KeyboardManager({ reader: reader as unknown as Reader })
  keyboards.push(keyboard)
  return { ...reader, root, zoomIn, keyboard }
}

function press(target: Element, key: string, options: KeyboardEventInit = {}) {
  // Without `cancelable`, `preventDefault` would have no effect and `defaultPrevented` would stay
  // false whatever the manager does.
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options })
  target.dispatchEvent(event)
  return event
}

test('only the visible reader handles the keys of the window', () => {
  // The hidden reader is created first, so its listener also runs first and would take the keys if
  // it did not check `isShown`.
  const [hidden, shown] = [openReader({ isShown: false }), openReader()]
  // The body is the target when no element has the focus, and it counts as part of the reader.
  press(document.body, 'Delete')
  press(document.body, 'f', { ctrlKey: true })
  expect(shown.deleteAnnotations).toHaveBeenCalledWith(['a'])
  expect(shown.toggleFindPopup).toHaveBeenCalledOnce()
  expect(hidden.deleteAnnotations).not.toHaveBeenCalled()
  expect(hidden.toggleFindPopup).not.toHaveBeenCalled()
})

test.each([
  ['a field', '<input>'],
  ['a note', '<div contenteditable="true"><p></p></div>'],
  ['a comment with text', '<div class="comment"><textarea class="content">text</textarea></div>'],
])('Backspace in %s deletes no annotation', (_, html) => {
  const reader = openReader({ enableAnnotationDeletionFromComment: true })
  reader.root.innerHTML = html
  const target = reader.root.querySelector('input, p, textarea') as Element
  // The key has to keep its default action, or the user could not delete characters here.
  expect(press(target, 'Backspace').defaultPrevented).toBe(false)
  expect(reader.deleteAnnotations).not.toHaveBeenCalled()
})

test('Delete in an empty comment deletes the annotation, if it was just selected on its page', () => {
  const html = '<div class="comment"><textarea class="content"></textarea></div>'
  for (const enableAnnotationDeletionFromComment of [false, true]) {
    // The manager of the first round is still listening in the second, but ignores the key because
    // the target is outside its own root.
    const reader = openReader({ enableAnnotationDeletionFromComment })
    reader.root.innerHTML = html
    press(reader.root.querySelector('textarea') as Element, 'Delete')
    // No waiting is needed: the deletion is requested before the first `await` of the manager, so
    // still during the key event.
    expect(reader.deleteAnnotations).toHaveBeenCalledTimes(enableAnnotationDeletionFromComment ? 1 : 0)
  }
})

test('keys beside the reader keep their own meaning, and held keys repeat no shortcut', () => {
  const reader = openReader()
  const button = document.body.appendChild(document.createElement('button'))
  // Delete is ignored on an element beside the reader, while the zoom keys below work from there
  // too.
  press(button, 'Delete')
  press(reader.root, '=', { ctrlKey: true, repeat: true })
  expect(reader.deleteAnnotations).not.toHaveBeenCalled()
  expect(reader.zoomIn).not.toHaveBeenCalled()
  press(button, '=', { ctrlKey: true })
  press(button, '+', { ctrlKey: true, shiftKey: true })
  expect(reader.zoomIn).toHaveBeenCalledTimes(2)
})

test('shortcuts of the window also work from the pages, and can be kept from the browser', () => {
  const { keyboard } = openReader()
  const closeTab = vi.fn((event: KeyboardEvent) => event.key === 'w' && event.preventDefault())
  window.addEventListener('keydown', closeTab)
  // These events are handed over directly, as the frame does it. The manager passes a copy to the
  // window, and `closeTab` cancels only the one for "w"; the original must then be cancelled as
  // well, and "c" must not.
  const pressed = ['w', 'c'].map(
    (key) => new KeyboardEvent('keydown', { key, ctrlKey: true, cancelable: true }),
  )
  for (const event of pressed) keyboard.handleViewKeyDown(event)
  window.removeEventListener('keydown', closeTab)
  expect(pressed.map(({ defaultPrevented }) => defaultPrevented)).toEqual([true, false])
})

// In the last row the name of the key itself is empty: "Shift" comes from the flag `shiftKey`,
// while the combination by position is empty for a lone modifier.
test.each([
  [{ key: 'H', code: 'KeyH', ctrlKey: true, altKey: true }, 'Ctrl-Alt-h', 'Ctrl-Alt-KeyH'],
  [{ key: '˙', code: 'KeyH', altKey: true }, 'Alt-h', 'Alt-KeyH'],
  [{ key: ' ', code: 'Space' }, 'Space', 'Space'],
  [{ key: 'Shift', code: 'ShiftLeft', shiftKey: true }, 'Shift', ''],
])('the names of %o', (keys, name, code) => {
  const event = new KeyboardEvent('keydown', keys)
  expect([getKeyCombination(event), getCodeCombination(event)]).toEqual([name, code])
})
