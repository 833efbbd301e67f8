// Small handles at the rows and columns of the table with the caret. Pressing one selects the whole row or column.
import { type Editor, Extension } from '@tiptap/core'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { CellSelection, isInTable, selectedRect, type TableMap } from '@tiptap/pm/tables'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { makeObservable, observableRef, runInAction } from 'mobx'

type Line = 'row' | 'column'

export class TableMenu {
  /** The handle that was pressed. */
  opened: { line: Line; place: DOMRect } | undefined

  constructor() {
    makeObservable(this, { opened: observableRef })
  }

  /**
   * Without an argument this closes the menu.
   */
  open = (opened?: { line: Line; place: DOMRect }) =>
    runInAction(() => {
      this.opened = opened
    })
}

export const TableGrips = Extension.create<{ menu: TableMenu }>({
  name: 'tableGrips',
  addOptions: () => ({ menu: new TableMenu() }),
  addProseMirrorPlugins() {
    const { editor } = this
    const { menu } = this.options
    return [new Plugin({ props: { decorations: (state) => gripsOf(state, editor, menu) } })]
  },
})

function gripsOf(state: EditorState, editor: Editor, menu: TableMenu): DecorationSet | null {
  // `selectedRect` needs a selection inside a table, so this check comes first.
  if (!editor.isEditable || !isInTable(state)) return null
  const { map, tableStart } = selectedRect(state)
  const grip = (line: Line, index: number, cell: number) => {
    const isSelected = isLineSelected(state, line, index)
    // Rows and columns count from 0, and `right` and `bottom` lie one past the last line covered.
    const { left, right, top, bottom } = map.findCell(cell)
    // A merged cell holds the handles of all its lines, side by side.
    const [start, end] = line === 'row' ? [top, bottom] : [left, right]
    // For a cell over rows 1 to 3, `top` is 1 and `bottom` 4. The handle of row 2 gets (2 - 1) / 3
    // before it and (4 - 2 - 1) / 3 behind it, a third each.
    const share = { start: (index - start) / (end - start), end: (end - index - 1) / (end - start) }
    // The map counts from the start of the table, and one more step leads into the cell. A handle
    // whose key is unchanged keeps its element, so the key names everything that `buildGrip` draws
    // from.
    return Decoration.widget(
      tableStart + cell + 1,
      (view) =>
        buildGrip(line, isSelected, share, (element) => {
          const place = element.getBoundingClientRect() // read first, because selecting redraws the handle
          // The menu's commands act on the selection, so the line must be selected before the menu
          // opens.
          select(view, line, index)
          menu.open({ line, place })
        }),
      {
        key: `${line}${index}${isSelected}${share.start}${share.end}`,
        side: -1,
        ignoreSelection: true,
        stopEvent: () => true,
      },
    )
  }
  // Takes the first cell of each row. A merged cell appears in the map once for every line it
  // covers, and so gets several handles.
  const rows = Array.from({ length: map.height }, (_, row) => grip('row', row, map.map[row * map.width] ?? 0))
  const columns = Array.from({ length: map.width }, (_, column) =>
    grip('column', column, map.map[column] ?? 0),
  )
  return DecorationSet.create(state.doc, [...rows, ...columns])
}

function isLineSelected(state: EditorState, line: Line, index: number): boolean {
  const { selection } = state
  if (!(selection instanceof CellSelection)) return false
  const { left, right, top, bottom, map } = selectedRect(state)
  const { first, last } = cellsOfLine(map, line, index)
  // Checks the same two end cells that a press would select, so the handle is marked after its own
  // press and also when a larger selection covers them.
  const isWhole = [first, last].every((cell) => {
    const place = map.findCell(cell)
    return place.left >= left && place.right <= right && place.top >= top && place.bottom <= bottom
  })
  return isWhole && (line === 'row' ? top <= index && index < bottom : left <= index && index < right)
}

/**
 * Leaves out merged cells where the line has others, since selecting a merged cell selects all lines that it covers.
 */
function cellsOfLine(map: TableMap, line: Line, index: number): { first: number; last: number } {
  const length = line === 'row' ? map.width : map.height
  // In a table three columns wide, column 1 reads the entries 1, 4, 7 and so on, and row 1 the
  // entries 3 to 5.
  const cells = Array.from(
    { length },
    (_, at) => map.map[line === 'row' ? index * map.width + at : at * map.width + index] ?? 0,
  )
  const single = cells.filter((cell) => {
    const { left, right, top, bottom } = map.findCell(cell)
    return (line === 'row' ? bottom - top : right - left) === 1
  })
  // If every cell of the line is merged, those have to do, and the selection then covers
  // neighbouring lines too.
  const chosen = single.length ? single : cells
  return { first: chosen[0] ?? 0, last: chosen.at(-1) ?? 0 }
}

interface Share {
  /** The shares of the cell that lie before and behind the handle. */
  start: number
  end: number
}

function buildGrip(line: Line, isSelected: boolean, { start, end }: Share, press: (grip: Element) => void) {
  const grip = document.createElement('a')
  grip.className = `grip-${line}${isSelected ? ' selected' : ''}`
  grip.contentEditable = 'false'
  grip.style.setProperty('--before', `${start * 100}%`)
  grip.style.setProperty('--behind', `${end * 100}%`)
  // Keeps the browser from moving the caret or the focus, and the press from reaching the editor's
  // own mouse handling.
  grip.addEventListener('mousedown', (event) => {
    event.preventDefault()
    event.stopPropagation()
    press(grip)
  })
  return grip
}

function select(view: EditorView, line: Line, index: number) {
  // Reads the state at the time of the press, since a kept handle may have been built for an
  // earlier one.
  const { state } = view
  const { map, tableStart } = selectedRect(state)
  const { first, last } = cellsOfLine(map, line, index)
  const selection = CellSelection.create(state.doc, tableStart + first, tableStart + last)
  view.dispatch(state.tr.setSelection(selection as never))
  view.focus()
}
