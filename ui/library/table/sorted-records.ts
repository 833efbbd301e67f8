import type { SortingState } from '@tanstack/react-table'
import { useMemo, useState } from 'react'
import { compareNames } from '../../common/name-order'
import { currentLanguage } from '../../common/texts'
import type { RecordTable, TableRecord } from './table-model'

type Value = string | number | undefined

/** Returns the records in the order of the sorted column. Equal ones keep their order. */
export function useSortedRecords<Item extends TableRecord>(table: RecordTable<Item>, data: Item[]): Item[] {
  const [orders] = useState(() => new Map<string, TextOrder>())
  const language = currentLanguage() // The table is drawn again when it changes.
  const [by] = table.state.sorting as SortingState
  const read = by && table.getColumn(by.id)?.accessorFn
  return useMemo(() => {
    if (!by || !read) return data
    const key = `${language} ${by.id}`
    const order = orders.get(key) ?? new TextOrder()
    orders.set(key, order)
    const numbers = order.toNumbers(data.map((record, place) => read(record, place) as Value))
    const direction = by.desc ? -1 : 1
    const places = Uint32Array.from(data, (_, place) => place)
    places.sort((a, b) => direction * ((numbers[a] ?? 0) - (numbers[b] ?? 0)) || a - b)
    return Array.from(places, (place) => data[place] as Item)
  }, [orders, language, by, read, data])
}

/** Caches the order of texts, so that they aren't compared again when the user reverses the order or types a search. */
class TextOrder {
  #places = new Map<string, number>()

  toNumbers(values: Value[]): number[] {
    if (typeof values[0] === 'number') return values as number[]
    const texts = values.map((value) => String(value ?? ''))
    if (!texts.every((text) => this.#places.has(text))) this.#learn(texts)
    return texts.map((text) => this.#places.get(text) as number)
  }

  #learn(texts: string[]) {
    const inOrder = [...new Set(texts)].sort(compareNames)
    this.#places = new Map(inOrder.map((text, place) => [text, place]))
  }
}
