import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import type { ReaderState } from '../core/reader'
import { shareRoom } from './follow-layout'

test('a panel that leaves too little of the pages takes the place of the other, which comes back', () => {
  const fields = { sidebarOpen: true, annotationsViewOpen: false, sidebarWidth: 230, viewPopupWidth: 220 }
  const state = observable({ ...fields, width: 800 })
  const set = (change: Partial<typeof state>) => runInAction(() => Object.assign(state, change))
  const open = () => [state.sidebarOpen, state.annotationsViewOpen]
  const end = shareRoom({ state: state as unknown as ReaderState, update: set as never }, () => state.width)

  set({ annotationsViewOpen: true })
  expect(open()).toEqual([false, true])
  set({ sidebarOpen: true })
  expect(open()).toEqual([true, false])
  set({ sidebarOpen: false })
  expect(open()).toEqual([false, true])
  set({ annotationsViewOpen: false })
  expect(open()).toEqual([false, false])

  set({ width: 1200 })
  set({ sidebarOpen: true, annotationsViewOpen: true })
  expect(open()).toEqual([true, true])
  set({ width: 800 }) // another panel of the window has opened
  expect(open()).toEqual([false, true])
  set({ width: 1200 })
  expect(open()).toEqual([true, true])

  set({ annotationsViewOpen: false, width: 556 }) // panels lie over the pages here, and wait to be asked for
  expect(open()).toEqual([false, false])
  set({ sidebarOpen: true })
  set({ annotationsViewOpen: true })
  set({ annotationsViewOpen: false })
  expect(open()).toEqual([false, false])
  set({ width: 1200 })
  expect(open()).toEqual([true, false])
  end()
})
