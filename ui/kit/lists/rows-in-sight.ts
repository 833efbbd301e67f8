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
  const [sight, setSight] = useState({ first: 0, last: 0 })
  useLayoutEffect(() => {
    const { current } = list
    if (!current) return
    const look = () => {
      const { top } = current.getBoundingClientRect()
      const first = toStep(-top / rowHeight) - ROWS_BEYOND_SIGHT
      const last = toStep((window.innerHeight - top) / rowHeight) + STEP_ROWS + ROWS_BEYOND_SIGHT
      setSight((before) => (before.first === first && before.last === last ? before : { first, last }))
    }
    look()
    const observer = new ResizeObserver(look)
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

const toStep = (row: number) => Math.floor(row / STEP_ROWS) * STEP_ROWS
