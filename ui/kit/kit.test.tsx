// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { type ReactNode, useState } from 'react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { CodedError } from '../../base/errors/coded-error'
import { customEvents, eventBus } from '../common/events'
import { instance } from '../common/texts'
import '../dev/test-dom'
import {
  ActionMenu,
  confirm,
  Dialog,
  IconButton,
  KitProvider,
  LoadFailure,
  Page,
  PageCode,
  RenameField,
  SidebarResizer,
  toast,
  useDropTarget,
} from '.'

// Without this, the queries on `screen` would also find what an earlier test has rendered.
afterEach(cleanup)

/**
 * `confirm` and `toast` are called from outside any component, and what they show appears within
 * this provider. Tests that need nothing else therefore render it with `null`.
 */
const show = (page: ReactNode) => render(<KitProvider env="test">{page}</KitProvider>)

function Workspace() {
  const [isOpen, setOpen] = useState(true)
  return (
    <Dialog title="Workspace" opened={isOpen} onClose={() => setOpen(false)}>
      Its name
    </Dialog>
  )
}

// Two dialogs are open at once here, and each answer must close only the upper one. The promise of
// `confirm` gives true for its button and false for Escape.
test('a question above a dialog is answered alone, by its button or in any other way', async () => {
  show(<Workspace />)
  const ask = () => confirm({ title: 'Remove?', text: 'It cannot be undone.', action: 'Remove' })
  const openDialogs = () => document.querySelectorAll('[role="dialog"][data-state="open"]').length

  const first = ask()
  const remove = await screen.findByRole('button', { name: 'Remove' })
  // With `detail: 2` the click must not count as an answer, so both dialogs are still open
  // afterwards. The plain click that follows has a `detail` of 0 and is accepted.
  fireEvent.click(remove, { detail: 2 }) // The second click of a double click on the button that has asked.
  expect(openDialogs()).toBe(2)
  fireEvent.click(remove)
  expect(await first).toBe(true)

  const second = ask()
  await screen.findByText('It cannot be undone.')
  expect(openDialogs()).toBe(2)
  fireEvent.keyDown(window, { key: 'Escape' })
  expect(await second).toBe(false)
  await vi.waitFor(() => expect(openDialogs()).toBe(1))
  expect(screen.getByText('Its name')).toBeTruthy()
  // Escape is pressed again on each attempt, until the dialog below has closed as well.
  await vi.waitFor(() => {
    fireEvent.keyDown(window, { key: 'Escape' })
    expect(openDialogs()).toBe(0)
  })
})

/**
 * Unlike `Workspace`, this removes the dialog in the same step that closes it. The dialog never
 * sees `opened` turn false, so the focus has to be returned when it is unmounted.
 */
function Opener() {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Open
      </button>
      {isOpen && <Dialog opened title="Workspace" onClose={() => setOpen(false)} />}
    </>
  )
}

test('a dialog that is mounted only while it is open returns the focus', async () => {
  show(<Opener />)
  const opener = screen.getByRole('button', { name: 'Open' })
  // `fireEvent.click` does not move the focus as a real press would, so the button needs it
  // beforehand to have it returned.
  opener.focus()
  fireEvent.click(opener)
  const close = within(await screen.findByRole('dialog')).getByRole('button', { name: 'Close' })
  // The focus must have left the opener first, or the last check could pass without anything being
  // returned.
  await vi.waitFor(() => expect(document.activeElement).toBe(close))
  fireEvent.click(close)
  await vi.waitFor(() => expect(document.activeElement).toBe(opener))
})

test('a page whose code cannot be loaded fails alone, and loads when it is tried again', async () => {
  const source = vi.fn(async () => () => <p>The page</p>)
  // Only the first call is rejected. The second, made by Retry, falls back to the function above
  // and gives the page.
  source.mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module: x.js'))
  show(
    <>
      <p>Another page</p>
      <Page code={new PageCode(source)} />
    </>,
  )
  await screen.findByText(/This part of the program could not be read/)
  expect(screen.getByText('Another page')).toBeTruthy()
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await screen.findByText('The page')
})

// The toast is given the error itself and not a finished text. That is why a notice already on the
// screen can change its language, while the service's own detail, "Bad key", stays as it is.
test('a notice of a failure follows the language, and leads to the service that has failed', async () => {
  const onSettings = vi.fn()
  onTestFinished(eventBus.on(customEvents.showSetting, onSettings))
  show(null)
  toast.error('Chat', new CodedError('keyRefused', { serviceId: 'mine' }, { detail: 'Bad key' }))
  await screen.findByText('The service refused the key. Bad key')
  await act(() => instance.changeLanguage('zh'))
  expect(screen.getByText('服务拒绝了密钥。Bad key')).toBeTruthy()
  // The language belongs to the shared `instance`, and the button below and the later tests are
  // looked up by their English names.
  await act(() => instance.changeLanguage('en'))
  fireEvent.click(screen.getByRole('button', { name: 'Configure Service' }))
  expect(onSettings).toHaveBeenCalledWith({ tab: 'agentService', agentServiceId: 'mine' })
})

test('a notice offers its action once', async () => {
  show(null)
  const undo = vi.fn()
  toast({ title: 'Moved to the trash', action: { label: 'Undo', altText: 'Bring it back', onClick: undo } })
  // The button is found by its `altText`, which takes the place of the visible label "Undo" as its
  // accessible name.
  fireEvent.click(await screen.findByRole('button', { name: 'Bring it back' }))
  await vi.waitFor(() => expect(screen.queryByText('Moved to the trash')).toBeNull())
  expect(undo).toHaveBeenCalledOnce()
})

// The window is 1024 pixels wide. A right panel is measured from the right edge, 1024 - 600 = 424.
// A pointer at 900 is held to half the window, 512, unless `minWidth` is larger: then 600 wins.
// Beside the open sidebar the result is 220 less than the pointer's position, beside the closed
// one it is the position itself.
test.each([
  ['a left panel beside the open sidebar', { x: 400 }, 'expanded', 180],
  ['a left panel beside the closed one', { x: 400 }, 'collapsed', 400],
  ['a right panel', { x: 600, dir: 'rtl' as const }, 'expanded', 424],
  ['a panel of at most half the window', { x: 900 }, 'collapsed', 512],
  ['a least width above the largest', { x: 900, minWidth: 600 }, 'collapsed', 600],
])('the width of %s', (_name, { x, ...props }, sidebar, expected) => {
  const onResize = vi.fn()
  show(
    <div id="main-siderbar">
      <div data-state={sidebar} />
      <SidebarResizer onResize={onResize} {...props} />
    </div>,
  )
  // The moves before the press and after the release must not be reported, so exactly one call is
  // expected at the end.
  fireEvent.pointerMove(window, { clientX: 300 })
  fireEvent.pointerDown(screen.getByRole('separator'))
  fireEvent.pointerMove(window, { clientX: x })
  fireEvent.pointerUp(window)
  fireEvent.pointerMove(window, { clientX: 300 })
  expect(onResize.mock.calls).toEqual([[expected]])
})

// A name of nothing but spaces counts as no name and gives undefined, just as Escape does.
test.each([
  ['Enter', 'Optics', 'Optics'],
  ['Enter', '  ', undefined],
  ['Escape', 'Optics', undefined],
])('a name ended by %s with %j', (key, typed, expected) => {
  const onDone = vi.fn()
  show(<RenameField name="Old" onDone={onDone} />)
  const field = screen.getByRole('textbox')
  fireEvent.change(field, { target: { value: typed } })
  fireEvent.keyDown(field, { key })
  // `onDone` is a mock that leaves the field in place, so the blur does reach it. The name has
  // already been settled by the key and must not be reported a second time.
  fireEvent.blur(field)
  expect(onDone.mock.calls).toEqual([[expected]])
})

// Leaving the field settles the name differently with and without buttons. With them, the blur
// caused by pressing Confirm must not give up the name before the click arrives, and `onDone` must
// still be called only once.
test.each([
  ['a click elsewhere keeps the new name', {}, 'Elsewhere', 'Optics'],
  ['a click elsewhere gives up where there are buttons', { hasButtons: true }, 'Elsewhere', undefined],
  ['the button for it keeps the new name', { hasButtons: true }, 'Confirm', 'Optics'],
])('%s', async (_, props, pressed, expected) => {
  const onDone = vi.fn()
  show(
    <>
      <RenameField name="Old" onDone={onDone} {...props} />
      <button type="button">Elsewhere</button>
    </>,
  )
  const field = screen.getByRole('textbox')
  fireEvent.change(field, { target: { value: 'Optics' } })
  const button = screen.getByRole('button', { name: pressed })
  act(() => button.focus()) // In a browser, a press also moves the focus.
  fireEvent.click(button)
  expect(onDone.mock.calls).toEqual([[expected]])
})

/**
 * Shows `isOver` as `data-over` and uses the accepted type as its test id, so a test can look a
 * target up by the type it wants.
 */
function Target({ accepts, onDrop, children }: { accepts: string; onDrop(): void; children?: ReactNode }) {
  const { isOver, dropProps } = useDropTarget({ accepts: (types) => types.includes(accepts), onDrop })
  return (
    <div data-testid={accepts} data-over={isOver} {...dropProps}>
      {children}
    </div>
  )
}

test('the close buttons of questions and notices have names', async () => {
  show(null)
  // The notice has to outlast the question, which is answered first.
  toast({ title: 'Saved', duration: Infinity })
  const answer = confirm({ title: 'Remove?', text: 'It cannot be undone.', action: 'Remove' })
  // Both the question and the notice have a button named Close, so the search is limited to the
  // frame around the given text. It throws if there is no such button, which is the whole check
  // for the notice.
  const closeIn = (text: HTMLElement, frame: string) =>
    fireEvent.click(within(text.closest(frame) as HTMLElement).getByRole('button', { name: 'Close' }))
  closeIn(await screen.findByText('Remove?'), '[role="dialog"]')
  expect(await answer).toBe(false)
  closeIn(screen.getByText('Saved'), '[role="alert"]')
})

test('a tooltip goes with the click', async () => {
  show(<IconButton label="Filter" />)
  const button = screen.getByRole('button', { name: 'Filter' })
  fireEvent.pointerEnter(button)
  // The tooltip is mounted only after a delay, so it has to be waited for before the click can be
  // shown to remove it.
  await screen.findByRole('tooltip')
  fireEvent.click(button)
  await vi.waitFor(() => expect(screen.queryByRole('tooltip')).toBeNull())
})

test('of nested targets the innermost that wants the thing gets it', () => {
  const drops = { Files: vi.fn(), 'text/plain': vi.fn() }
  show(
    <Target accepts="Files" onDrop={drops.Files}>
      <Target accepts="text/plain" onDrop={drops['text/plain']} />
    </Target>,
  )
  const inner = screen.getByTestId('text/plain')
  // Every event starts at the inner target. It does not accept `Files`, so that drag must pass on
  // to the outer one, while `text/plain` is taken where it starts.
  for (const type of ['Files', 'text/plain'] as const) {
    const dataTransfer = { types: [type] }
    fireEvent.dragEnter(inner, { dataTransfer })
    fireEvent.dragOver(inner, { dataTransfer })
    expect(screen.getByTestId(type).dataset.over).toBe('true')
    fireEvent.drop(inner, { dataTransfer })
    expect(drops[type]).toHaveBeenCalledOnce()
  }
})

test("a page that failed for a missing library says so in the interface's words, not the host's", () => {
  const error = new CodedError('libraryMissing', { path: '/drive/Books.library' })
  show(<LoadFailure error={error} onRetry={() => {}} />)
  expect(screen.getByText(/“\/drive\/Books\.library”/)).toBeTruthy()
  // The error's own message must not appear; the text is made from its code and its `path`.
  expect(screen.queryByText(error.message)).toBeNull()
})

test('the first and last item of a menu are reached by Home and End as soon as it is open', async () => {
  // The cast lets the actions do with an icon and a text only.
  const actions = ['Open', 'Rename', 'Delete'].map((text) => ({ icon: () => null, text }) as never)
  show(<ActionMenu actions={actions} />)
  fireEvent.click(screen.getByRole('button', { name: 'More' }))
  const menu = await screen.findByRole('menu')
  // The key goes to the menu itself as soon as it is found, without waiting for an item to get the
  // focus.
  fireEvent.keyDown(menu, { key: 'End' })
  expect(document.activeElement?.textContent).toBe('Delete')
  fireEvent.keyDown(menu, { key: 'Home' })
  expect(document.activeElement?.textContent).toBe('Open')
})
