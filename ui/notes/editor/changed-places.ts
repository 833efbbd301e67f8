import type { Transaction } from '@tiptap/pm/state'

/** Returns the ranges of the new document that the transaction has changed. */
export function changedPlaces({ mapping }: Transaction): { from: number; to: number }[] {
  const places: { from: number; to: number }[] = []
  for (const [index, map] of mapping.maps.entries()) {
    const later = mapping.slice(index + 1)
    map.forEach((_from, _to, from, to) => {
      places.push({ from: later.map(from, -1), to: later.map(to) })
    })
  }
  return places
}
