/*
 * Checks the connector against a stub search that answers both find and onClose with the same
 * report of a match, so what the reader gets depends on the connector's own state.
 */
import { expect, test, vi } from 'vitest'
import type { Layer } from '../layer'
import { type FindControllerCallbacks, FindState, type ViewFindState } from '../types'
import { FindBarConnector } from './find-bar-connector'

test('a search that began with "next match" ends with the find bar, and leaves no result', () => {
  const findState = { query: 'word', active: false } as ViewFindState
  const find = {
    callbacks: {} as FindControllerCallbacks,
    pageMatchesPosition: [],
    find: () => reportMatch(),
    onClose: vi.fn(() => reportMatch()),
  }
  // With current at 0 the index becomes -1, and the connector does not go on to make an
  // annotation, for which this host has no methods.
  const reportMatch = () =>
    find.callbacks.onUpdateState({
      state: FindState.FOUND,
      matchesCount: {
        current: 0,
        total: 2,
        currentPageIndex: 0,
        currentOffsetStart: 0,
        currentOffsetEnd: 3,
      },
      rawQuery: 'word',
    })
  const onSetFindState = vi.fn()
  const host = { find, pageViews: new Map(), options: { findState, onSetFindState } }
  const connector = new FindBarConnector({ host, render() {} } as unknown as Layer)
  connector.again(false)
  expect(onSetFindState).toHaveBeenLastCalledWith(
    expect.objectContaining({ active: true, result: { total: 2, index: -1 } }),
  )
  connector.setState(findState)
  expect(find.onClose).toHaveBeenCalledOnce()
  // The report during onClose must already meet the inactive state, or the result would come back.
  expect(onSetFindState).toHaveBeenLastCalledWith(expect.objectContaining({ active: false, result: null }))
})
