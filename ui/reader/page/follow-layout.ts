import { autorun, observable, runInAction } from 'mobx'
import type { Reader } from '../core/reader'

/** Less of the pages cannot be read. */
const MIN_PAGES_WIDTH_PX = 400

/** Keeps the widths of the reader's panels on the element that holds pages and screens. Returns its disposer. */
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
 * A panel that leaves too little of the pages takes the place of the other one, and a window or a neighbour that takes
 * their room sends the sidebar away. Each comes back when there is room for it again.
 */
export function shareRoom(reader: Pick<Reader, 'state' | 'update'>, getWidth: () => number) {
  const { state } = reader
  let away: 'sidebarOpen' | 'annotationsViewOpen' | undefined
  let lastWidth: number | undefined
  let wasSidebarOpen = true
  return autorun(() => {
    const { sidebarOpen, annotationsViewOpen } = state
    const widths = { sidebarOpen: state.sidebarWidth, annotationsViewOpen: state.viewPopupWidth }
    const taken =
      (sidebarOpen ? widths.sidebarOpen : 0) + (annotationsViewOpen ? widths.annotationsViewOpen : 0)
    const width = getWidth()
    const left = width - taken
    const isCrowded = sidebarOpen && (annotationsViewOpen || width !== lastWidth)
    const older = wasSidebarOpen ? 'sidebarOpen' : 'annotationsViewOpen'
    lastWidth = width
    wasSidebarOpen = sidebarOpen
    if (away && state[away]) away = undefined // the user has fetched it
    if (isCrowded && left < MIN_PAGES_WIDTH_PX) {
      away = older
      reader.update({ [older]: false })
    } else if (away && left - widths[away] >= MIN_PAGES_WIDTH_PX) {
      reader.update({ [away]: true })
    }
  })
}
