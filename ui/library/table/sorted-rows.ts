// Sorts the table's rows, in place of the library's own way: that compares the records' values anew for each pair of
// rows, a hundred thousand times for a long list. Here each value becomes a number first.
import type { RowData, RowModel, SortingState, TableFeatures } from '@tanstack/react-table'

type Rows = RowModel<TableFeatures, RowData>
type Value = string | number | undefined

interface SortableTable {
  getPreSortedRowModel(): Rows
  getColumn(id: string): { accessorFn?(record: unknown, index: number): unknown } | undefined
  atoms: { sorting: { get(): SortingState } }
}

export const createSortedRows = () => (table: SortableTable) => {
  const orders = new Map<string, TextOrder>()
  let sorted: { from?: Rows; by?: SortingState[number]; rows?: Rows } = {}
  return (): Rows => {
    const from = table.getPreSortedRowModel()
    const [by] = table.atoms.sorting.get()
    const read = by && table.getColumn(by.id)?.accessorFn
    if (!read) return from
    if (sorted.rows && sorted.from === from && sorted.by === by) return sorted.rows

    const values = from.rows.map(({ original }, index) => read(original, index) as Value)
    const order = orders.get(by.id) ?? new TextOrder()
    orders.set(by.id, order)
    const rows = placesInOrder(order.toNumbers(values), by.desc).map(
      (place) => from.rows[place] as (typeof from.rows)[number],
    )
    sorted = { from, by, rows: { ...from, rows, flatRows: rows } }
    return sorted.rows as Rows
  }
}

/** Equal ones stay as they were. */
function placesInOrder(numbers: number[], isDescending: boolean): number[] {
  const direction = isDescending ? -1 : 1
  const places = numbers.map((_, place) => place)
  return places.sort((a, b) => direction * ((numbers[a] ?? 0) - (numbers[b] ?? 0)) || a - b)
}

/** Remembers how texts are ordered, so that turning the order round or typing a search does not ask again. */
class TextOrder {
  static readonly #collator = new Intl.Collator(undefined, { numeric: true }) // "Volume 2" before "Volume 10"
  #places = new Map<string, number>()

  toNumbers(values: Value[]): number[] {
    if (typeof values[0] === 'number') return values as number[]
    const texts = values.map((value) => String(value ?? ''))
    if (!texts.every((text) => this.#places.has(text))) this.#learn(texts)
    return texts.map((text) => this.#places.get(text) as number)
  }

  #learn(texts: string[]) {
    const inOrder = [...new Set(texts)].sort(TextOrder.#collator.compare)
    this.#places = new Map(inOrder.map((text, place) => [text, place]))
  }
}
