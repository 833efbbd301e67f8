// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import '../../dev/test-dom'
import { eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import type { Stores } from '../../common/inject'
import { StoresProvider } from '../../common/inject'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { KitProvider } from '../../kit'
import { WorkspaceSession } from '../session'
import { createLibraryStores, tagUuid } from '../stores'
import { TagPicker, type TagPickerProps } from './tag-picker'

/**
 * Built anew before each test, so that tags created or deleted in one don't reach the next.
 */
let stores: ReturnType<typeof createLibraryStores>
const onTagsChange = vi.fn()

beforeEach(async () => {
  cleanup()
  onTagsChange.mockReset()
  const library = new FakeLibrary()
  // Ids are derived from the texts, so the tests can work out the expected ids with `tagUuid`.
  library.shelf().tags = ['light', 'to cite'].map((text) => ({ uuid: tagUuid(text), text, cTime: 1 }))
  stores = createLibraryStores(fakeHost(library.answers).host as Sivu, new WorkspaceSession())
  // The stored tags must have been loaded before a picker is rendered, since the tests query its
  // options without waiting.
  await stores.dataStore.initData()
})

/**
 * `props` are spread last, so a test can replace the default handler.
 */
function open(props: TagPickerProps = {}) {
  render(
    <KitProvider env="test">
      <StoresProvider value={stores as unknown as Stores}>
        <TagPicker onTagsChange={onTagsChange} {...props} />
      </StoresProvider>
    </KitProvider>,
  )
}
const field = () => screen.getByRole('combobox')
const type = (text: string) => fireEvent.change(field(), { target: { value: text } })
const press = (key: string) => fireEvent.keyDown(field(), { key })
/**
 * The text of an option includes its label, so a new tag `i` reads `Createi`. An empty list gives
 * an empty array instead of an error.
 */
const options = () => screen.queryAllByRole('option').map(({ textContent }) => textContent)
const tagTexts = () => [...stores.tagStore.tags.values()].map(({ text }) => text)

// Both stored names contain an `i`, but neither is just `i`, so creating it is offered as well.
// `Light` finds nothing, because upper and lower case count as different.
test.each([
  ['part of a name', 'i', ['light', 'to cite', 'Createi']],
  ['a whole name', 'light', ['light']],
  ['a name with blanks around it', ' light ', ['light']],
  ['other letter case', 'Light', ['CreateLight']],
  ['nothing', '', ['light', 'to cite']],
])('the options for %s', (_, text, expected) => {
  open()
  // React reports no change when the value stays the same, so the case with an empty text needs
  // something to clear first.
  type('x')
  type(text)
  expect(options()).toEqual(expected)
})

test('a tag made from the typed text is found the next time', () => {
  open()
  type('optics')
  press('Enter')
  expect(onTagsChange).toHaveBeenLastCalledWith([tagUuid('optics')])
  expect(tagTexts()).toEqual(['light', 'to cite', 'optics'])
  type('optics')
  expect(options()).toEqual(['optics'])
  // The typed name makes the option active, but its tag is already chosen, so the parent isn't
  // called a second time.
  press('Enter')
  expect(onTagsChange).toHaveBeenCalledOnce()
})

test('chosen tags keep their order and ids, also those that no longer exist', () => {
  open({ initialTags: ['gone'] })
  press('ArrowDown')
  // The first press goes from no active option to `light`, the second to `to cite`.
  press('ArrowDown')
  press('Enter')
  expect(onTagsChange).toHaveBeenLastCalledWith(['gone', tagUuid('to cite')])
  // Choosing has emptied the field, so Backspace removes a tag instead of a letter.
  press('Backspace')
  expect(onTagsChange).toHaveBeenLastCalledWith(['gone'], tagUuid('to cite'))
})

test('a read-only picker selects and removes tags, but creates and changes none', () => {
  open({ readonly: true, initialTags: [tagUuid('light')] })
  type('new')
  press('Enter')
  expect(options()).toEqual([])
  type('')
  press('ArrowDown')
  // The arrow key has made `light` active, which would show its menu in a picker that isn't
  // read-only.
  expect(screen.queryByRole('button', { name: 'More' })).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: 'Remove light' }))
  // The single call comes from the remove button, which proves that Enter on the unknown name did
  // nothing.
  expect(onTagsChange.mock.calls).toEqual([[[], tagUuid('light')]])
})

test('a deleted tag leaves the picker and every document, and readers are notified', async () => {
  const listener = vi.fn()
  eventBus.on('remove:complete:tag', listener)
  open({ initialTags: [tagUuid('light')] })
  press('ArrowDown')
  fireEvent.click(screen.getByRole('button', { name: 'More' }))
  const menu = await screen.findByRole('menu')
  expect(within(menu).getAllByRole('menuitem')).toHaveLength(10)
  fireEvent.click(within(menu).getByRole('menuitem', { name: 'Delete' }))
  fireEvent.click(within(await screen.findByRole('dialog')).getByRole('button', { name: 'Delete' }))
  // `erase` goes on only after the dialog's promise has settled, so the result has to be awaited.
  await waitFor(() => expect(tagTexts()).toEqual(['to cite']))
  expect(listener.mock.calls).toEqual([[tagUuid('light')]])
  // The picker drops the id itself, and others learn of the deletion from the event.
  expect(onTagsChange).not.toHaveBeenCalled()
  expect(screen.queryByRole('button', { name: /^Remove/ })).toBeNull()
})
