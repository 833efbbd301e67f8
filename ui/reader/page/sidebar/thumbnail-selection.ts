// The selected pages in the list of thumbnails, as page indexes in the order of selecting. Ranges and arrow keys start
// from the last one.

interface Modifiers {
  shiftKey: boolean
  ctrlKey: boolean
  metaKey: boolean
}

/** Returns undefined if the press changes nothing. */
export function selectionAfterPress(
  selected: number[],
  page: number,
  event: Modifiers & { button: number },
): number[] | undefined {
  const isSelected = selected.includes(page)
  if (event.button !== 0) return isSelected ? undefined : [page]
  if (event.shiftKey) return [...selected, ...between(selected.at(-1) ?? page, page).filter(notIn(selected))]
  if (event.ctrlKey || event.metaKey) return isSelected ? selected.filter(notIn([page])) : [...selected, page]
  return [page]
}

/** Returns the selection after an arrow key, which steps back (−1) or forth (1). `target` is the page to scroll to. */
export function selectionAfterStep(selected: number[], step: 1 | -1, count: number, extends_: boolean) {
  const last = selected.at(-1)
  const target = last === undefined ? 0 : Math.max(0, Math.min(last + step, count - 1))
  if (!extends_) return { target, selected: [target] }
  if (!selected.includes(target)) return { target, selected: [...selected, target] }
  // Stepping back over a range removes the page that is left.
  const isRange = selected.length > 1
  return { target, selected: isRange ? selected.filter(notIn([target - step])) : selected }
}

const between = (from: number, to: number) =>
  Array.from({ length: Math.abs(to - from) + 1 }, (_, index) => Math.min(from, to) + index)

const notIn = (pages: number[]) => (page: number) => !pages.includes(page)
