/*
 * Runs `ReaderPanels` against a real `PanelRoom`, with an observable object in place of a Reader.
 * The steps share one state, so each expectation depends on those before it.
 */
import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { PanelRoom } from '../../common/panel-room'
import type { ReaderState } from '../core/reader'
import { ReaderPanels } from './follow-layout'

test('a panel that leaves too little of the pages takes the place of the other, which comes back', () => {
  const fields = { sidebarOpen: true, annotationsViewOpen: false, sidebarWidth: 230, viewPopupWidth: 220 }
  const state = observable({ ...fields, currentReadingMode: 'original' })
  // Serves both as the user's action and as the reader's `update`. Fields set together reach the
  // reactions as one change.
  const set = (change: Partial<typeof state>) => runInAction(() => Object.assign(state, change))
  const open = () => [state.sidebarOpen, state.annotationsViewOpen]
  const room = new PanelRoom()
  room.setDocumentShown(true)
  room.setWindowWidth(800)
  const panels = new ReaderPanels({ state: state as unknown as ReaderState, update: set as never }, room)
  const hideTab = panels.shareRoom()

  set({ annotationsViewOpen: true })
  expect(open()).toEqual([false, true])
  set({ sidebarOpen: true })
  expect(open()).toEqual([true, false])
  set({ sidebarOpen: false })
  expect(open()).toEqual([false, true])
  // The sidebar was closed by the user, not folded, so it stays closed.
  set({ annotationsViewOpen: false })
  expect(open()).toEqual([false, false])

  room.setWindowWidth(1200)
  set({ sidebarOpen: true, annotationsViewOpen: true })
  expect(open()).toEqual([true, true])
  set({ currentReadingMode: 'bilingual' })
  expect(open()).toEqual([false, true])
  set({ currentReadingMode: 'original' })
  expect(open()).toEqual([true, true])

  room.setWindowWidth(556)
  expect(open()).toEqual([false, false])
  // While hidden, the panels ignore the wider window. Sharing again reports 230 and 220 for the
  // folded panels, which reopens them.
  hideTab()
  room.setWindowWidth(1200)
  panels.shareRoom()
  expect(open()).toEqual([true, true])
})
