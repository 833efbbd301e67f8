// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { instance } from '../../common/texts'
import '../../dev/test-dom'
import { KitProvider } from '../../kit'
import { columnsOf, DataTable } from '.'
import { fitColumns } from './column-widths'

interface Paper {
  id: string
  name: string
  pages: number
}

const { accessor, columns } = columnsOf<Paper>()
const paperColumns = columns([
  accessor('name', { header: 'Name', size: 300, meta: { isName: true } }),
  accessor('pages', { header: 'Pages', size: 100 }),
  accessor('id', { header: 'Id', size: 200, enableSorting: false }),
])
/**
 * Shared by all tests; their calls are cleared after each one.
 */
const onSelect = vi.fn()
const onDelete = vi.fn()
const onScrollEnd = vi.fn()

// Column widths are kept in the local storage, so a width dragged in one test would otherwise show
// up in the next.
beforeEach(() => {
  localStorage.clear()
  // jsdom has no layout.
  const area = {
    offsetWidth: 1000,
    offsetHeight: 400,
    clientHeight: 400,
    clientWidth: 990,
    scrollHeight: 4000,
  }
  // The properties must be configurable, because they are defined again before each test.
  for (const [name, value] of Object.entries(area))
    Object.defineProperty(HTMLElement.prototype, name, { configurable: true, get: () => value })
})
afterEach(() => {
  cleanup()
  vi.clearAllMocks()
})

/**
 * The name is also the id, so names must differ within a list. `pages` is the position:
 * `papers('a', 'd')` gives "d" 1 page, not the 3 it has in a list of four.
 */
const papers = (...names: string[]): Paper[] => names.map((name, pages) => ({ id: name, name, pages }))

const table = (data: Paper[]) => (
  <KitProvider env="test">
    <DataTable
      tableId="papers"
      label="Papers"
      columns={paperColumns}
      data={data}
      onSelect={onSelect}
      onDelete={onDelete}
      onScrollEnd={onScrollEnd}
    />
    <p>Elsewhere</p>
  </KitProvider>
)
/**
 * Without the row of the head, which comes first.
 */
const rows = () => screen.getAllByRole('row').slice(1)
/**
 * Cell 0 holds the check box, so the name is in cell 1.
 */
const names = () => rows().map((row) => within(row).getAllByRole('cell')[1]?.textContent)
const box = (name: string) => within(rows()[names().indexOf(name)] as HTMLElement).getByRole('checkbox')
/**
 * What `onSelect` was last told, not what the boxes show.
 */
const selected = () => onSelect.mock.lastCall?.[0].map(({ name }: Paper) => name)
/**
 * A mouse click starts with a pointer press and has a detail of 1, which a bare click event lacks.
 */
const press = (element: Element) => {
  fireEvent.pointerDown(element)
  fireEvent.click(element, { detail: 1 })
}

test('records stay ticked when others are added or removed and when the table is sorted', () => {
  const { rerender } = render(table(papers('a', 'b', 'c')))
  expect(selected()).toEqual([])
  press(box('b'))
  press(box('c'))
  // The new record moves the others down. Ticks kept by index would now be on "a" and "b".
  rerender(table(papers('new', 'a', 'b', 'c')))
  fireEvent.click(screen.getByRole('button', { name: 'Name' }))
  fireEvent.click(screen.getByRole('button', { name: 'Name' }))
  // The second click on the title has reversed the order, yet the last report still has "b" before
  // "c".
  expect(names()).toEqual(['new', 'c', 'b', 'a'])
  expect(selected()).toEqual(['b', 'c'])

  rerender(table(papers('a', 'b')))
  expect(selected()).toEqual(['b'])
  // A record that was removed loses its tick for good: "c" comes back unticked.
  rerender(table(papers('a', 'b', 'c')))
  expect(selected()).toEqual(['b'])
})

test('Shift ticks all rows between two clicks, and a click elsewhere clears the selection', () => {
  render(table(papers('a', 'b', 'c', 'd')))
  press(box('d'))
  // Not `press`, because the click needs Shift. The range runs upwards, from the box ticked before
  // to this one.
  fireEvent.pointerDown(box('b'))
  fireEvent.click(box('b'), { shiftKey: true, detail: 1 })
  expect(selected()).toEqual(['b', 'c', 'd'])

  const scroller = screen.getByRole('grid').parentElement as Element
  // The content is 990 pixels wide and the whole element 1000, so 995 is on the bar. Scrolling
  // must not clear the selection.
  fireEvent.pointerDown(scroller, { clientX: 995 }) // on its scroll bar
  expect(selected()).toEqual(['b', 'c', 'd'])
  press(screen.getByText('Elsewhere'))
  expect(selected()).toEqual([])
})

test('names are sorted alphabetically, numbers by size, and equal values keep their order', () => {
  // Makes pairs of equal values: "Volume 10" and "Émile" get 0, "volume 2" and "Zebra" get 1.
  const data = papers('Volume 10', 'volume 2', 'Émile', 'Zebra').map((paper) => ({
    ...paper,
    pages: paper.pages % 2,
  }))
  render(table(data))
  // Each call clicks once more, so the first for a column sorts ascending and the second
  // descending.
  const sorted = (column: string) => {
    fireEvent.click(screen.getByRole('button', { name: column }))
    return names()
  }
  expect(sorted('Name')).toEqual(['Émile', 'volume 2', 'Volume 10', 'Zebra'])
  expect(sorted('Name')).toEqual(['Zebra', 'Volume 10', 'volume 2', 'Émile'])
  expect(sorted('Pages')).toEqual(['Volume 10', 'Émile', 'volume 2', 'Zebra'])
  // Not the reverse of the list above: "volume 2" stays before "Zebra" within the equal ones.
  expect(sorted('Pages')).toEqual(['volume 2', 'Zebra', 'Volume 10', 'Émile'])
})

test('names are sorted in the order of the interface, also after it changes', async () => {
  render(table(papers('北海', '中文', '安全')))
  fireEvent.click(screen.getByRole('button', { name: 'Name' }))
  // The language belongs to a shared instance, so it is put back even when an expectation fails.
  onTestFinished(() => void instance.changeLanguage('en'))
  // No further click on the title: the change of language alone must sort the rows again.
  await act(() => instance.changeLanguage('zh'))
  expect(names()).toEqual(['安全', '北海', '中文']) // by sound
  await act(() => instance.changeLanguage('zh_tw'))
  expect(names()).toEqual(['中文', '北海', '安全']) // by strokes
})

test('of ten thousand rows only the visible ones are mounted', () => {
  render(table(papers(...Array.from({ length: 10_000 }, (_, index) => `Paper ${index}`))))
  // The count includes the head.
  expect(screen.getByRole('grid').ariaRowCount).toBe('10001')
  expect(screen.getByText('Count 10000')).toBeTruthy()
  // Four groups of three rows reach into the 400 pixels and two more are mounted beyond them,
  // which makes 18.
  expect(rows().length).toBeLessThan(25)
})

test('by keyboard rows are ticked and deleted, and the next one gets the focus', () => {
  const { rerender } = render(table(papers('a', 'b', 'c', 'd')))
  // Looks up the focused element at each press, so the keys follow the focus from row to row.
  const key = (key: string, shiftKey = false) =>
    fireEvent.keyDown(document.activeElement as Element, { key, shiftKey })
  // The second row group is the body, which passes the focus on to its first row.
  screen.getAllByRole('rowgroup')[1]?.focus()
  key('Delete')
  // Nothing is ticked, so the active row is deleted. The mock removes nothing, and "a" is still
  // there for the next keys.
  expect(onDelete.mock.lastCall).toEqual([papers('a')])

  key('ArrowDown')
  key('ArrowDown', true)
  expect(selected()).toEqual(['b', 'c'])
  key('Delete')
  expect(onDelete.mock.lastCall?.[0].map(({ name }: Paper) => name)).toEqual(['b', 'c'])
  rerender(table(papers('a', 'd')))
  // The focus was on "c" at index 2. With "b" and "c" gone it moves to "d", now at index 1.
  expect(document.activeElement).toBe(rows()[1])
})

test('a dragged column keeps its width, but never gets too narrow', () => {
  const { unmount } = render(table(papers('a')))
  // The edge of the name column. It is looked up each time because the second render creates new
  // elements.
  const edge = () => screen.getAllByRole('separator')[0] as Element
  const stored = () =>
    JSON.parse(localStorage.getItem('papers-width') ?? '[]').map(
      ({ id, width }: { id: string; width: number }) => [id, width],
    )
  fireEvent.keyDown(edge(), { key: 'ArrowRight' })
  const [select, name, ...others] = stored()
  expect([select, ...others]).toEqual([
    ['select', 30],
    ['pages', 100],
    ['id', expect.any(Number)],
  ])
  unmount()

  render(table(papers('a')))
  fireEvent.keyDown(edge(), { key: 'ArrowLeft' })
  // The step starts from the stored width, which shows that it was read again after the table was
  // unmounted.
  expect(stored()[1]).toEqual(['name', name[1] - 16])
  // A hundred steps of 16 pixels would go far below zero; the width stops at the minimum.
  for (let step = 0; step < 100; step++) fireEvent.keyDown(edge(), { key: 'ArrowLeft' })
  expect(stored()[1]).toEqual(['name', 100])
})

// Undragged, the name takes the spare width: 1000 - 30 - 100 - 200 = 670. Once dragged, the last
// column gets the rest: 1000 - 430 = 570. A rest of 101 is still used, but at 100 the last column
// gets `lastWidth`, 150, instead. A dragged width of 20 is raised to the minimum of 100.
test.each([
  { room: 1000, dragged: undefined, expected: [30, 670, 100, 200] },
  { room: 1000, dragged: [30, 300, 100, 200], expected: [30, 300, 100, 570] },
  { room: 530, dragged: [30, 300, 100, 200], expected: [30, 300, 100, 150] },
  { room: 531, dragged: [30, 300, 100, 200], expected: [30, 300, 100, 101] },
  { room: 1000, dragged: [30, 20, 100, 200], expected: [30, 100, 100, 770] },
])('columns in a room of $room after $dragged', ({ room, dragged, expected }) => {
  const sizes = [
    { id: 'select', size: 30, minSize: 30 },
    { id: 'name', size: 300, minSize: 100, takesSpareWidth: true },
    { id: 'pages', size: 100, minSize: 100 },
    { id: 'id', size: 200, minSize: 100 },
  ]
  // Stays undefined when nothing was dragged, which is a different case from a map of widths.
  const widths = dragged && new Map(sizes.map(({ id }, index) => [id, dragged[index] ?? 0]))
  expect(fitColumns(sizes, widths, { room, lastWidth: 150 }).map(({ width }) => width)).toEqual(expected)
})

test('onScrollEnd is called within 50 pixels of the end', () => {
  render(table(papers('a')))
  const scroller = screen.getByRole('grid').parentElement as Element
  // 4000 - 400 - 3549 leaves 51 pixels, one too many; the next scroll leaves exactly 50.
  fireEvent.scroll(scroller, { target: { scrollTop: 3549 } })
  expect(onScrollEnd).not.toHaveBeenCalled()
  fireEvent.scroll(scroller, { target: { scrollTop: 3550 } })
  expect(onScrollEnd).toHaveBeenCalledOnce()
})
