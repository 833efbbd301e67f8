// The stores of the running window, for journeys that must make more changes than a hand could.
import type { JSHandle, Page } from 'playwright-core'
import type { stores } from '../ui/stores'

export type WindowStores = typeof stores

interface Fiber {
  child: Fiber | null
  sibling: Fiber | null
  memoizedProps?: { value?: Partial<WindowStores> } | null
}

/** The window has no global for them; they are the value of a provider near the root of its component tree. */
export const storesOf = (page: Page): Promise<JSHandle<WindowStores>> =>
  page.evaluateHandle(() => {
    const root = document.getElementById('root') ?? {}
    const [, container] = Object.entries(root).find(([key]) => key.startsWith('__reactContainer')) ?? []
    const fibers: Fiber[] = [(container as { stateNode: { current: Fiber } }).stateNode.current]
    for (const fiber of fibers) {
      if (fiber.memoizedProps?.value?.dataStore) return fiber.memoizedProps.value as WindowStores
      for (let child = fiber.child; child; child = child.sibling) fibers.push(child)
    }
    throw new Error('The window provides no stores')
  })
