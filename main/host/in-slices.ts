import { setImmediate as nextTurn } from 'node:timers/promises'

/**
 * Yields the items, and lets the host do other work after every `size` of them. A long list would block it otherwise.
 * `size` should be a few milliseconds of work.
 */
export async function* inSlices<Item>(items: Iterable<Item>, size: number): AsyncGenerator<Item, void> {
  let count = 0
  for (const item of items) {
    if (count === size) {
      count = 0
      await nextTurn()
    }
    count++
    yield item
  }
}
