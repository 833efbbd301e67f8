// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { FocusManager } from './focus-manager'
import type { Reader } from './reader'

/**
 * Kept out here so that the manager of one test is destroyed before the next test opens its own.
 */
let focus: FocusManager | undefined
afterEach(() => focus?.destroy())

function openReader() {
  const root = document.createElement('div')
  // There are three tab stops: the group of `a` and `b`, an empty one that stands for `#pages`
  // outside the root, and the field. The card is in none of them.
  root.innerHTML = `
    <div data-tabstop="1"><button id="a" tabindex="-1"></button><button id="b" tabindex="-1"></button></div>
    <div data-tabstop="1" data-proxy="#pages"></div>
    <input id="field" data-tabstop="1" tabindex="-1">
    <div class="annotation"><button id="card"></button></div>`
  document.body.replaceChildren(root)
  document.body.insertAdjacentHTML('beforeend', '<div id="pages" tabindex="0"></div>')
  const reader = {
    options: { root },
    state: { selectedAnnotationIDs: ['a'], annotations: [], primaryViewFindState: {} },
    setSelectedAnnotations: vi.fn(),
  }
  focus = new FocusManager({ reader: reader as unknown as Reader })
  const press = (key: string, shiftKey = false) => {
    const event = new KeyboardEvent('keydown', { key, shiftKey, bubbles: true, cancelable: true })
    // `dispatchEvent` returns false if a listener has prevented the default. So 'out' means that
    // the key was left to the browser, which would then move the focus itself.
    const isLeftToBrowser = document.activeElement?.dispatchEvent(event)
    return isLeftToBrowser ? 'out' : document.activeElement?.id
  }
  const find = (id: string) => document.getElementById(id) as HTMLElement
  return { ...reader, press, find }
}

test('Tab goes from group to group, by way of the pages, and arrows go within one', () => {
  const { press, find } = openReader()
  find('a').focus()
  // The second ArrowRight stays on `b`: arrows do not wrap around, yet the key still counts as
  // handled, or the result would be 'out'.
  expect([press('ArrowRight'), press('ArrowRight'), press('ArrowLeft')]).toEqual(['b', 'b', 'a'])
  expect(press('Tab')).toBe('pages')
  focus?.tabToGroup() // The pages are in a frame, whose view calls this on Tab.
  expect(document.activeElement?.id).toBe('field')
  expect(press('Tab', true)).toBe('pages')
})

test('at either end Tab leads out of the reader', () => {
  const { press, find } = openReader()
  find('a').focus()
  expect(press('Tab', true)).toBe('out')
  find('field').focus()
  expect(press('Tab')).toBe('out')
})

test('the selection of annotations ends when the focus leaves what belongs to it', () => {
  const { find, setSelectedAnnotations } = openReader()
  find('card').focus()
  // The card lies within `.annotation`, so focusing it keeps the selection, while the field lies
  // outside.
  expect(setSelectedAnnotations).not.toHaveBeenCalled()
  find('field').focus()
  expect(setSelectedAnnotations).toHaveBeenCalledWith([])
})

test('a pressed button does not take the focus, a field does', () => {
  const { find } = openReader()
  const press = (id: string) =>
    find(id).dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
  // False means that the default of the mousedown, which would focus the button, was prevented.
  expect([press('a'), press('field')]).toEqual([false, true])
})
