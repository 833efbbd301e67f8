import { autorun } from 'mobx'
import type { ReaderState } from '../core/reader'

/** Keeps the widths of the reader's panels on the element that holds pages and screens. Answers how to end it. */
export const followLayout = (state: ReaderState, element: HTMLElement) =>
  autorun(() => {
    const { sidebarOpen, sidebarWidth, annotationsViewOpen, viewPopupWidth } = state
    element.classList.toggle('sidebar-open', sidebarOpen)
    element.style.setProperty('--sidebar-width', `${sidebarOpen ? sidebarWidth : 0}px`)
    element.style.setProperty('--annotation-sidebar-width', `${annotationsViewOpen ? viewPopupWidth : 0}px`)
  })
