import { type RefObject, useEffect, useEffectEvent, useState } from 'react'

const STEP = 30
const STEP_DELAY_MS = 500
const NEAR_END_PX = 100

/** Limits how many items are shown. The limit grows when the user scrolls near the end. */
export function useGrowingLimit(scroller: RefObject<HTMLElement | null>, total: number) {
  const [limit, setLimit] = useState(STEP)
  const [isGrowing, setGrowing] = useState(false)

  const growNearEnd = () => {
    const { current } = scroller
    if (!current || limit >= total) return
    const { scrollHeight, scrollTop, clientHeight } = current
    if (!clientHeight) return // The area is hidden.
    if (scrollHeight - scrollTop - clientHeight < NEAR_END_PX) setGrowing(true)
  }

  useEffect(() => {
    if (!isGrowing) return
    const timer = setTimeout(() => {
      setLimit((shown) => shown + STEP)
      setGrowing(false)
    }, STEP_DELAY_MS)
    return () => clearTimeout(timer)
  }, [isGrowing])

  // In a tall window the first items may not fill the area, so that it cannot be scrolled. This is checked whenever the
  // area or its content changes its size.
  const fill = useEffectEvent(growNearEnd)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new limit or total changes the observed content
  useEffect(() => {
    const { current } = scroller
    if (!current) return
    const observer = new ResizeObserver(() => fill())
    for (const element of [current, ...current.children]) observer.observe(element)
    return () => observer.disconnect()
  }, [limit, total])

  return { limit, isGrowing, growNearEnd }
}
