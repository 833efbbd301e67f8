import { type RefObject, useLayoutEffect, useState } from 'react'

/** Drawn before they come into sight. */
const ROWS_BEYOND_SIGHT = 8
/** The list is drawn anew only after this many rows. */
const STEP_ROWS = 8

/**
 * Which rows of a long list are in the window, wherever the list stands and whatever scrolls it. All rows are equally
 * high. Other lists may grow above this one and push it away, so its place is looked up, not reckoned.
 */
export function useRowsInSight(list: RefObject<HTMLElement | null>, rowHeight: number) {
  // At first as if the list began at the top of the window: its place is known only once all has been laid out.
  const [sight, setSight] = useState(() => rowsFrom(0, rowHeight))
  useLayoutEffect(() => {
    const { current } = list
    if (!current) return
    const look = () => {
      const rows = rowsFrom(current.getBoundingClientRect().top, rowHeight)
      setSight((before) => (before.first === rows.first && before.last === rows.last ? before : rows))
    }
    const observer = new ResizeObserver(look) // which also looks at once
    for (let element: HTMLElement | null = current; element; element = element.parentElement)
      observer.observe(element)
    const follow = ({ target }: Event) => {
      if ((target as Node).contains(current)) look()
    }
    const scrolling = { capture: true, passive: true } // only the capturing phase tells of all scrollers
    document.addEventListener('scroll', follow, scrolling)
    return () => {
      observer.disconnect()
      document.removeEventListener('scroll', follow, scrolling)
    }
  }, [list, rowHeight])
  return sight
}

/** The rows in the window of a list that begins there. */
function rowsFrom(top: number, rowHeight: number) {
  return {
    first: toStep(-top / rowHeight) - ROWS_BEYOND_SIGHT,
    last: toStep((window.innerHeight - top) / rowHeight) + STEP_ROWS + ROWS_BEYOND_SIGHT,
  }
}

const toStep = (row: number) => Math.floor(row / STEP_ROWS) * STEP_ROWS
