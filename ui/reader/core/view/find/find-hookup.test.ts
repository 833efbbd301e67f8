/*
 * Checks that a search begun by repeating the last query, while the find bar is inactive, is still
 * closed once when an inactive find state arrives.
 */
import { expect, test, vi } from 'vitest'
import type { Layer } from '../layer'
import type { ViewFindState } from '../types'
import { FindHookup } from './find-hookup'

test('a search that began with "next match" ends with the find bar', () => {
  const findState = { query: 'word', active: false } as ViewFindState
  const find = { find: vi.fn(), onClose: vi.fn() }
  const hookup = new FindHookup({ host: { find, options: { findState } } } as unknown as Layer)
  hookup.again(false)
  expect(find.find).toHaveBeenCalledOnce()
  hookup.setState(findState)
  expect(find.onClose).toHaveBeenCalledOnce()
})
