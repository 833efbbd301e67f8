// Small handles at the rows and columns of the table in which the caret is. Pressed, they select the whole one.
import { type Editor, Extension } from '@tiptap/core'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { CellSelection, isInTable, selectedRect } from '@tiptap/pm/tables'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { makeObservable, observableRef, runInAction } from 'mobx'

type Line = 'row' | 'column'

export class TableMenu {
  /** The handle that was pressed. */
  opened: { line: Line; place: DOMRect } | undefined

  constructor() {
    makeObservable(this, { opened: observableRef })
  }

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
  if (!editor.isEditable || !isInTable(state)) return null
  const { map, tableStart } = selectedRect(state)
  const grip = (line: Line, index: number, cell: number) => {
    const isSelected = isLineSelected(state, line, index)
    return Decoration.widget(
      tableStart + cell + 1,
      (view) =>
        buildGrip(line, isSelected, (element) => {
          const place = element.getBoundingClientRect() // a selected one is drawn anew
          select(view, line, index)
          menu.open({ line, place })
        }),
      { key: `${line}${index}${isSelected}`, side: -1, ignoreSelection: true, stopEvent: () => true },
    )
  }
  const rows = Array.from({ length: map.height }, (_, row) => grip('row', row, map.map[row * map.width] ?? 0))
  const columns = Array.from({ length: map.width }, (_, column) =>
    grip('column', column, map.map[column] ?? 0),
  )
  return DecorationSet.create(state.doc, [...rows, ...columns])
}

function isLineSelected(state: EditorState, line: Line, index: number): boolean {
  const { selection } = state
  if (!(selection instanceof CellSelection)) return false
  const { left, right, top, bottom } = selectedRect(state)
  if (line === 'row') return selection.isRowSelection() && top <= index && index < bottom
  return selection.isColSelection() && left <= index && index < right
}

function buildGrip(line: Line, isSelected: boolean, press: (grip: Element) => void) {
  const grip = document.createElement('a')
  grip.className = `grip-${line}${isSelected ? ' selected' : ''}`
  grip.contentEditable = 'false'
  grip.addEventListener('mousedown', (event) => {
    event.preventDefault()
    event.stopPropagation()
    press(grip)
  })
  return grip
}

function select(view: EditorView, line: Line, index: number) {
  const { state } = view
  const { map, tableStart } = selectedRect(state)
  const at = line === 'row' ? index * map.width : index
  const cell = state.doc.resolve(tableStart + (map.map[at] ?? 0))
  const selection = line === 'row' ? CellSelection.rowSelection(cell) : CellSelection.colSelection(cell)
  view.dispatch(state.tr.setSelection(selection as never))
  view.focus()
}
