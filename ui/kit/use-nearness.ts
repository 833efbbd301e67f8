import { type RefObject, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'

/** Matches the scrolling list around an element. */
const SCROLLER = '[role="log"], [data-draws-near]'
const NEAR_PX = 1200
const FRAME_SHARE_MS = 8

/** The callbacks of elements that have not come near the view yet. */
const waiting = new Map<Element, () => void>()
const observers = new WeakMap<Element, IntersectionObserver>()
/** Elements that have come near the view and are still to be drawn. The last one is next. */
const due: Element[] = []

/**
 * Whether a part of a long list is near the view or has been before. Parts that come near together are drawn over several
 * frames, so that the window stays responsive.
 */
export function useNearness(place: RefObject<Element | null>, isNearNow: boolean): boolean {
  const [isNear, setNear] = useState(isNearNow)
  useLayoutEffect(() => {
    const element = place.current
    const list = element?.closest(SCROLLER)
    if (isNear || !element) return
    if (!list) return setNear(true)
    waiting.set(element, () => setNear(true))
    const observer = observers.get(list) ?? observe(list)
    observer.observe(element)
    return () => {
      waiting.delete(element)
      observer.unobserve(element)
    }
  }, [place, isNear])
  return isNear
}

/** Draws the visible parts of a list before the next frame, so that the list never appears empty. */
export function drawInView(list: Element) {
  for (const [element, draw] of [...waiting]) if (isInView(element, list)) draw()
}

function isInView(element: Element, list: Element): boolean {
  const [part, view] = [element.getBoundingClientRect(), list.getBoundingClientRect()]
  return part.bottom > view.top && part.top < view.bottom
}

function observe(list: Element): IntersectionObserver {
  const note = (entries: IntersectionObserverEntry[]) => {
    const isIdle = due.length === 0
    due.push(...entries.filter(({ isIntersecting }) => isIntersecting).map(({ target }) => target))
    if (isIdle && due.length) drawSome()
  }
  const observer = new IntersectionObserver(note, { root: list, rootMargin: `${NEAR_PX}px` })
  observers.set(list, observer)
  return observer
}

function drawSome() {
  const start = performance.now()
  while (due.length && performance.now() - start < FRAME_SHARE_MS) {
    const draw = waiting.get(due.pop() as Element)
    if (draw) flushSync(draw)
  }
  if (due.length) requestAnimationFrame(drawSome)
}
