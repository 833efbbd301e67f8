/*
 * Checks that the generator gives way to waiting work between slices.
 */
import { expect, test } from 'vitest'
import { inSlices } from './in-slices'

test('other work runs between the slices of a list', async () => {
  const order: unknown[] = []
  // Queued before the loop, it gets its turn only at the pause after two items.
  setImmediate(() => order.push('other work'))
  for await (const item of inSlices([1, 2, 3], 2)) order.push(item)
  expect(order).toEqual([1, 2, 'other work', 3])
})
