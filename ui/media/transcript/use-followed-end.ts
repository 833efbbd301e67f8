import { type RefObject, useLayoutEffect, useRef } from 'react'

/** Near enough to the end that the user is reading along. */
const AT_END_PX = 48

/**
 * Keeps the end of a growing text or list in sight until the user scrolls away from it. `growth` changes whenever
 * something has been added. Returns the scroller's listener.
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
