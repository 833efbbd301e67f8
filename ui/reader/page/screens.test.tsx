// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { runInAction } from 'mobx'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '../../dev/test-dom'
import { KitProvider } from '../../kit'
import { createState, createTools } from '../core/initial-state'
import type { ReaderOptions, ReaderState, ReaderUIProps } from '../core/reader'
import { annotation } from '../core/testing'
import type { OverlayPopup as OverlayPopupParams } from '../core/view'
import { ContextMenu, nearestStep } from './popups/context-menu'
import { OverlayPopup } from './popups/overlay-popup'
import { SelectionPopup } from './popups/selection-popup'
import { FindPopup } from './toolbar/find-popup'
import { Toolbar } from './toolbar/toolbar'
import { ToolbarBottom } from './toolbar/toolbar-bottom'

// Tool colours are kept in localStorage, so a colour stored by one test would otherwise be the
// starting colour of the next.
beforeEach(() => localStorage.clear())
// Tests that install fake timers don't restore them. Left in place, they could stall a later test
// that awaits `findByRole` or `waitFor`.
afterEach(() => void vi.useRealTimers())

const show = (screens: ReactNode) => render(<KitProvider env="test">{screens}</KitProvider>)

/** Creates a reader that only stores its state and records calls. */
function fakeReader(fields: Partial<ReaderState> = {}) {
  const tools = createTools()
  const state = createState({ curFile: {} } as ReaderOptions, tools)
  // `Object.assign` replaces whole top-level fields. A caller that changes part of a nested one
  // has to spread the old value, as the tool callback below and the test of Ctrl+Alt+2 do.
  const update = (change: Partial<ReaderState>) => runInAction(() => Object.assign(state, change))
  update(fields)
  // The callbacks for the tool and the find state write what they get into the state, because the
  // components read the result back from there: a second press can turn a tool off only if the
  // first was stored. The tool is merged, so that a bare colour keeps the current type. The others
  // only record their calls.
  const callbacks = {
    onChangeTool: vi.fn((tool) => update({ tool: { ...state.tool, ...tool } })),
    onChangeFindState: vi.fn((primaryViewFindState) => update({ primaryViewFindState })),
    onFindNext: vi.fn(),
    onAddAnnotation: vi.fn(),
    onChangePageNumber: vi.fn(),
    onZoom: vi.fn(),
  }
  // The cast hides that most of the props are absent. A component that calls a callback not listed
  // above fails here with a TypeError, so a test that needs one has to add it to `callbacks`.
  const reader = { type: 'pdf', state, tools, ...callbacks } as unknown as ReaderUIProps
  return { reader, update, ...callbacks }
}

test('a tool is turned on with the colour it had, and off by a second press', () => {
  localStorage.setItem('pdf:underline_color', '#4169E1')
  localStorage.setItem('pdf:highlight_color', '#c41e3a') // The table has this colour in capitals.
  const { reader, onChangeTool } = fakeReader()
  show(<Toolbar reader={reader} />)
  const underline = screen.getByRole('button', { name: 'Select text to automatically underline' })
  // The first click sends the stored colour. By the second the state holds the underline tool, so
  // the same button sends only the pointer type.
  fireEvent.click(underline)
  fireEvent.click(underline)
  // Nothing is stored for this tool, so it starts with its default colour. The last expectation
  // shows that this default is in storage once the tool has been turned on.
  fireEvent.click(screen.getByRole('button', { name: 'Draw' }))
  expect(onChangeTool.mock.calls).toEqual([
    [{ type: 'underline', color: '#4169E1', size: 12 }],
    [{ type: 'pointer' }],
    [{ type: 'ink', color: '#90EE90', size: 5 }],
  ])
  expect(localStorage.getItem('pdf:ink_color')).toBe('#90EE90')
})

test('a new colour counts at once for the tool that is on, and turns on another', async () => {
  // The note tool is already on, so Blue arrives as a bare colour to merge into it. Red is chosen
  // for a tool that is off and therefore arrives with a type and a size.
  const { reader, onChangeTool } = fakeReader({ tool: { type: 'note', color: '#D2691E' } })
  show(<Toolbar reader={reader} />)
  for (const [tool, color] of [
    ['Add note', 'Blue'],
    ['Screenshot', 'Red'],
  ]) {
    fireEvent.click(screen.getByRole('button', { name: `${tool}: Color` }))
    fireEvent.click(await screen.findByRole('button', { name: color }))
  }
  expect(onChangeTool.mock.calls).toEqual([
    [{ color: '#4169E1' }],
    [{ type: 'image', color: '#C41E3A', size: 12 }],
  ])
  // Recolouring the tool that is on changes the state but leaves the stored colour alone.
  expect(localStorage.getItem('pdf:note_color')).toBeNull()
})

test('words and Han characters are searched after a pause, a single letter only when Enter is pressed', () => {
  vi.useFakeTimers()
  const { reader, onChangeFindState, onFindNext } = fakeReader()
  show(<FindPopup reader={reader} />)
  const field = screen.getByRole('textbox')
  const searched = () => onChangeFindState.mock.calls.map(([{ query }]) => query)
  // `e` gets its pause but is a single letter. `et` gets none and is replaced by `eth` before its
  // time is up, so only `eth` is searched. `光` is a single character too, but a Han one, and is
  // searched. `x` is left waiting for Enter.
  for (const text of ['e', 'et', 'eth', '光', 'x']) {
    fireEvent.change(field, { target: { value: text } })
    if (text !== 'et') act(() => vi.advanceTimersByTime(500))
  }
  expect(searched()).toEqual(['eth', '光'])
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(searched()).toEqual(['eth', '光', 'x'])
  // Nothing was typed since the last search, so this Enter asks for the next match instead of
  // searching `x` again.
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(onFindNext).toHaveBeenCalledOnce()
})

test('what is typed is searched at once when the focus leaves the field or the next match is asked for', () => {
  const { reader } = fakeReader()
  show(<FindPopup reader={reader} />)
  const field = screen.getByRole('textbox')
  fireEvent.change(field, { target: { value: 'word' } })
  // The clock is real and no time is waited for, so it is the blur that sends the query.
  fireEvent.blur(field)
  expect(reader.state.primaryViewFindState).toMatchObject({ query: 'word', active: true })
  fireEvent.change(field, { target: { value: 'x' } })
  // A pause would never send the single letter `x`; the button has to send it.
  fireEvent.click(screen.getByRole('button', { name: /next/i }))
  expect(reader.state.primaryViewFindState.query).toBe('x')
})

test('Ctrl+Alt+2 underlines the match that is found', () => {
  const { reader, update, onAddAnnotation } = fakeReader()
  const match = annotation('match')
  const found = { index: 0, total: 1, annotation: match }
  update({ primaryViewFindState: { ...reader.state.primaryViewFindState, popupOpen: true, result: found } })
  show(<FindPopup reader={reader} />)
  // With Alt held, a keyboard may produce another character, here `™` for the 2 key. The shortcut
  // therefore has to go by `code` and not by `key`.
  fireEvent.keyDown(screen.getByRole('textbox'), { code: 'Digit2', key: '™', ctrlKey: true, altKey: true })
  // No underline colour is stored, so the default is expected. The rest of the annotation is taken
  // over from the match.
  expect(onAddAnnotation).toHaveBeenCalledWith({ ...match, type: 'underline', color: '#C41E3A' }, true)
  expect(reader.state.primaryViewFindState.popupOpen).toBe(false)
})

test('a page is asked for once, by Enter or by leaving the field', () => {
  const { reader, onChangePageNumber } = fakeReader({
    primaryViewStats: { pageIndex: 3, pageLabel: 'iv', pagesCount: 13 },
    scale: 1.333,
  })
  show(<ToolbarBottom reader={reader} />)
  expect(screen.getByRole('button', { name: /133%/ })).toBeTruthy()
  const field = screen.getByRole<HTMLInputElement>('textbox')
  expect(field.value).toBe('iv')
  // The field still shows the label of the current page, so leaving it asks for nothing.
  fireEvent.blur(field)
  fireEvent.change(field, { target: { value: '99' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  // Enter has already sent `99`, and the blur that follows must not send it a second time.
  fireEvent.blur(field)
  expect(onChangePageNumber.mock.calls).toEqual([['99']])
  // The fake reader doesn't turn the page, so the field goes back to the label from the state. The
  // text was passed on as typed, although there are only 13 pages.
  expect(field.value).toBe('iv')
})

test('selected text is marked in the colour chosen, which is remembered only then', async () => {
  const add = vi.fn()
  const selected = annotation('')
  show(<SelectionPopup params={{ rect: [0, 0, 9, 9], annotation: selected }} onAddAnnotation={add} />)
  fireEvent.click(screen.getByRole('button', { name: 'Underline: Color' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Green' }))
  // Picking a colour neither adds an annotation nor stores anything. Both happen when the tool
  // itself is pressed.
  expect([add.mock.calls.length, localStorage.getItem('pdf:underline_color')]).toEqual([0, null])
  fireEvent.click(screen.getByRole('button', { name: 'Underline' }))
  expect(add.mock.lastCall?.[0]).toEqual({ ...selected, type: 'underline', color: '#228B22' })
  expect(localStorage.getItem('pdf:underline_color')).toBe('#228B22')
})

test('a menu closes before it does what was chosen', async () => {
  const order: string[] = []
  const itemGroups = [[{ label: 'sivu768', onCommand: () => order.push('done') }]]
  show(<ContextMenu params={{ x: 1, y: 1, itemGroups }} onClose={() => order.push('closed')} />)
  // The item's label is a text key, and the menu shows the text that belongs to it.
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Zoom In' }))
  // The command may run some time after the click, so the test waits until both entries are there
  // and then checks their order.
  await vi.waitFor(() => expect(order).toEqual(['closed', 'done']))
  // 2.25 is 0.25 away from both 2 and 2.5. The tie goes to the lower step, which has index 1.
  expect(nearestStep([1, 2, 2.5], 2.25)).toBe(1)
})

test('a look at what is cited ends when the pointer goes from the pages to another panel, not when it comes to it', () => {
  vi.useFakeTimers()
  const onClose = vi.fn()
  const references = [{ text: '[1] A work' }]
  const params = { type: 'citation', references, rect: [0, 0, 1, 1] } as unknown as OverlayPopupParams
  show(
    <>
      <OverlayPopup params={params} onOpenLink={vi.fn()} onNavigate={vi.fn()} onClose={onClose} />
      <p>Elsewhere</p>
    </>,
  )
  // The pointer passes over other content before it reaches the popup. Running all timers
  // afterwards shows that no closing is left pending once it has arrived.
  fireEvent.pointerOver(screen.getByText('Elsewhere'))
  fireEvent.pointerOver(screen.getByText('[1] A work'))
  vi.runAllTimers()
  expect(onClose).not.toHaveBeenCalled()
  // The pointer has now been on the popup, so the same event closes it, and only once.
  fireEvent.pointerOver(screen.getByText('Elsewhere'))
  vi.runAllTimers()
  expect(onClose).toHaveBeenCalledOnce()
})
