import type { OutlineItem } from '../../../../base/pdf/types'

/** An entry of the displayed outline. At most one entry of the tree is `active`. */
export interface OutlineEntry extends OutlineItem {
  items: OutlineEntry[]
  expanded?: boolean
  active?: boolean
}

export interface OutlineRow {
  entry: OutlineEntry
  level: number
}

/** Returns the visible rows from top to bottom, without the content of collapsed entries. */
export const visibleRows = (entries: OutlineEntry[], level = 0): OutlineRow[] =>
  entries.flatMap((entry) => [
    { entry, level },
    ...(entry.expanded ? visibleRows(entry.items, level + 1) : []),
  ])

export const toggleEntry = (entries: OutlineEntry[], entry: OutlineEntry, expanded = !entry.expanded) =>
  mapEntries(entries, (other) => (other === entry ? { ...other, expanded } : other))

export const activateEntry = (entries: OutlineEntry[], entry: OutlineEntry) =>
  mapEntries(entries, (other) => {
    const active = other === entry
    return active === (other.active ?? false) ? other : { ...other, active }
  })

/** Unchanged entries stay the same objects. */
function mapEntries(entries: OutlineEntry[], change: (entry: OutlineEntry) => OutlineEntry): OutlineEntry[] {
  let isSame = true
  const mapped = entries.map((entry) => {
    const items = mapEntries(entry.items, change)
    const changed = change(entry)
    const next = items === entry.items ? changed : { ...changed, items }
    isSame &&= next === entry
    return next
  })
  return isSame ? entries : mapped
}
