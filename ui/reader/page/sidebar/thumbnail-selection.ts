// Which pages are chosen in the list of thumbnails: page indexes in the order in which they were added. The last one is
// where a range and the arrow keys go on from.

interface Modifiers {
  shiftKey: boolean
  ctrlKey: boolean
  metaKey: boolean
}

/** Undefined when a press leaves everything as it is; a plain press also goes to the page. */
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

/** A step of an arrow key, back (−1) or forth (1). `target` comes into sight. */
export function selectionAfterStep(selected: number[], step: 1 | -1, count: number, extends_: boolean) {
  const last = selected.at(-1)
  const target = last === undefined ? 0 : Math.max(0, Math.min(last + step, count - 1))
  if (!extends_) return { target, selected: [target] }
  if (!selected.includes(target)) return { target, selected: [...selected, target] }
  // Back over a range: the page that is left goes out of it.
  const isRange = selected.length > 1
  return { target, selected: isRange ? selected.filter(notIn([target - step])) : selected }
}

const between = (from: number, to: number) =>
  Array.from({ length: Math.abs(to - from) + 1 }, (_, index) => Math.min(from, to) + index)

const notIn = (pages: number[]) => (page: number) => !pages.includes(page)
