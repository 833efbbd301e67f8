// The steps of `session.move`, which takes records from some lists of a workspace into others.
import type { WorkspaceList } from './workspace-list'

export interface Addition {
  list: WorkspaceList<unknown>
  apply(records: unknown): unknown
}

export interface Removal extends Addition {
  /** Adds the removed records again, except those that the list already has. */
  addBack(records: unknown): unknown
}

export const addition = <T>(list: WorkspaceList<T>, apply: (records: T) => T): Addition => ({
  list: list as WorkspaceList<unknown>,
  apply,
})

export function removal<Item>(
  list: WorkspaceList<Item[]>,
  idField: keyof Item,
  isRemoved: (record: Item) => boolean,
): Removal {
  const removed = list.value.filter(isRemoved)
  return {
    ...addition(list, (records) => records.filter((record) => !isRemoved(record))),
    addBack(records: Item[]) {
      const ids = new Set(records.map((record) => record[idField]))
      return [...records, ...removed.filter((record) => !ids.has(record[idField]))]
    },
  }
}
