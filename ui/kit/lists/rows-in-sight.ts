import { type RefObject, useLayoutEffect, useState } from 'react'

/** This many rows above and below the visible ones are drawn as well. */
const ROWS_BEYOND_SIGHT = 8
/** The list is redrawn only after it has scrolled by this many rows. */
const STEP_ROWS = 8

/**
 * Returns which rows of a long list are in the window, wherever the list stands and whatever scrolls it. All rows have the
 * same height. The list's position is measured each time, since other lists above it can grow and push it down.
 */
export function useRowsInSight(list: RefObject<HTMLElement | null>, rowHeight: number) {
  // The list's position is known only after the layout, so the first value assumes the top of the window.
  const [sight, setSight] = useState(() => rowsFrom(0, rowHeight))
  useLayoutEffect(() => {
    const { current } = list
    if (!current) return
    const update = () => {
      const rows = rowsFrom(current.getBoundingClientRect().top, rowHeight)
      setSight((before) => (before.first === rows.first && before.last === rows.last ? before : rows))
    }
    const observer = new ResizeObserver(update) // The observer also calls it once at the start.
    for (let element: HTMLElement | null = current; element; element = element.parentElement)
      observer.observe(element)
    const follow = ({ target }: Event) => {
      if ((target as Node).contains(current)) update()
    }
    const scrolling = { capture: true, passive: true } // Scroll events of elements don't bubble.
    document.addEventListener('scroll', follow, scrolling)
    return () => {
      observer.disconnect()
      document.removeEventListener('scroll', follow, scrolling)
    }
  }, [list, rowHeight])
  return sight
}

/** Returns the rows in the window for a list whose upper edge is at `top`. */
function rowsFrom(top: number, rowHeight: number) {
  return {
    first: toStep(-top / rowHeight) - ROWS_BEYOND_SIGHT,
    last: toStep((window.innerHeight - top) / rowHeight) + STEP_ROWS + ROWS_BEYOND_SIGHT,
  }
}

const toStep = (row: number) => Math.floor(row / STEP_ROWS) * STEP_ROWS
