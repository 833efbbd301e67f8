import { type RefObject, useLayoutEffect, useRef } from 'react'

/** At this distance from the end the user is still reading along. */
const AT_END_PX = 48

/**
 * Keeps the end of a growing text or list in view until the user scrolls away from it. `growth` must change whenever
 * something is added. Returns the scroll listener for the scroller.
 */
export function useFollowedEnd(scroller: RefObject<HTMLElement | null>, growth: unknown, isGrowing = true) {
  const isAtEnd = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the growth
  useLayoutEffect(() => {
    if (isGrowing && isAtEnd.current) scroller.current?.scrollTo({ top: scroller.current.scrollHeight })
  }, [growth])
  return () => {
    if (!scroller.current) return
    const { scrollHeight, scrollTop, clientHeight } = scroller.current
    isAtEnd.current = scrollHeight - scrollTop - clientHeight < AT_END_PX
  }
}
