import { autorun, observable, runInAction } from 'mobx'
import type { Reader } from '../core/reader'

/** Less of the pages cannot be read. */
const MIN_PAGES_WIDTH_PX = 400

/** Keeps the widths of the reader's panels on the element that holds pages and screens. Answers how to end it. */
export function followLayout(reader: Reader, element: HTMLElement) {
  const { state } = reader
  const width = observable.box(element.clientWidth)
  const observer = new ResizeObserver(() => {
    if (element.clientWidth) runInAction(() => width.set(element.clientWidth)) // a hidden tab has none
  })
  observer.observe(element)
  const stopSharing = shareRoom(reader, () => width.get())
  const stopFollowing = autorun(() => {
    const { sidebarOpen, sidebarWidth, annotationsViewOpen, viewPopupWidth } = state
    element.classList.toggle('sidebar-open', sidebarOpen)
    element.style.setProperty('--sidebar-width', `${sidebarOpen ? sidebarWidth : 0}px`)
    element.style.setProperty('--annotation-sidebar-width', `${annotationsViewOpen ? viewPopupWidth : 0}px`)
  })
  return () => {
    observer.disconnect()
    stopSharing()
    stopFollowing()
  }
}

/**
 * Where both panels would leave too little of the pages, the one that is open gives way to the one that opens. It comes
 * back when there is room again.
 */
export function shareRoom(reader: Pick<Reader, 'state' | 'update'>, getWidth: () => number) {
  const { state } = reader
  let away: 'sidebarOpen' | 'annotationsViewOpen' | undefined
  let wasSidebarOpen = true
  return autorun(() => {
    const { sidebarOpen, sidebarWidth, annotationsViewOpen, viewPopupWidth } = state
    const hasRoom = getWidth() - sidebarWidth - viewPopupWidth >= MIN_PAGES_WIDTH_PX
    const isSidebarOlder = wasSidebarOpen
    wasSidebarOpen = sidebarOpen
    if (sidebarOpen && annotationsViewOpen) {
      if (hasRoom) return
      away = isSidebarOlder ? 'sidebarOpen' : 'annotationsViewOpen'
      reader.update({ [away]: false })
    } else if (away && (hasRoom || !(sidebarOpen || annotationsViewOpen))) {
      const returning = away
      away = undefined
      reader.update({ [returning]: true })
    }
  })
}
