import { type RefObject, useEffect, useEffectEvent, useState } from 'react'

const STEP = 30
const STEP_DELAY_MS = 500
const NEAR_END_PX = 100

/** How many of the items are shown: some more whenever the end of the scroll area comes near. */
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

  // A tall window holds more than one step, and then there is nothing to scroll. How much it holds is known when the
  // area and its content have their sizes.
  const fill = useEffectEvent(growNearEnd)
  // biome-ignore lint/correctness/useExhaustiveDependencies: more may be shown, or be there to show
  useEffect(() => {
    const { current } = scroller
    if (!current) return
    const observer = new ResizeObserver(() => fill())
    for (const element of [current, ...current.children]) observer.observe(element)
    return () => observer.disconnect()
  }, [limit, total])

  return { limit, isGrowing, growNearEnd }
}
