import { autorun, reaction, runInAction } from 'mobx'
import { finishSlides } from '../../common/layout'
import type { PanelRoom } from '../../common/panel-room'
import type { Reader } from '../core/reader'

/**
 * Sets the widths of the reader's panels as CSS variables on the element that contains pages and screens. Returns a
 * function that stops this.
 */
export function followLayout({ state }: Reader, element: HTMLElement) {
  return autorun(() => {
    const { sidebarOpen, sidebarWidth, annotationsViewOpen, viewPopupWidth } = state
    element.classList.toggle('sidebar-open', sidebarOpen)
    element.style.setProperty('--sidebar-width', `${sidebarOpen ? sidebarWidth : 0}px`)
    element.style.setProperty('--annotation-sidebar-width', `${annotationsViewOpen ? viewPopupWidth : 0}px`)
  })
}

/**
 * Folds and unfolds the window's panels without an animation when the bilingual mode begins or ends, or the reader's own
 * panels open or close. At each step of an animation the pages would be fitted and drawn again, and wide ones would move
 * sideways. Returns a function that stops this.
 */
export function skipSlidesOnLayoutChange({ state }: Reader) {
  return reaction(
    () => [state.currentReadingMode === 'bilingual', state.sidebarOpen, state.annotationsViewOpen].join(),
    () => requestAnimationFrame(finishSlides),
  )
}

const PANELS = [
  { name: 'thumbnails', openField: 'sidebarOpen', widthField: 'sidebarWidth' },
  { name: 'annotations', openField: 'annotationsViewOpen', widthField: 'viewPopupWidth' },
] as const

type Panel = (typeof PANELS)[number]

/** Closes a reader's panels while the window has no room for them, and opens them again when it has. */
export class ReaderPanels {
  /** Panels that were closed for lack of room, not by the user. They are remembered while the tab is hidden. */
  readonly #folded = new Set<Panel>()
  readonly #foldingInProgress = new Set<Panel>()

  constructor(
    private readonly reader: Pick<Reader, 'state' | 'update'>,
    private readonly room: PanelRoom,
  ) {}

  /** Takes part in the layout while the reader is visible. Returns a function that ends this. */
  shareRoom(): () => void {
    const { reader, room } = this
    const disposers = [
      reaction(
        () => (reader.state.currentReadingMode === 'bilingual' ? 2 : 1),
        (count) => room.setPagesAcross(count),
        { fireImmediately: true },
      ),
      ...PANELS.map((panel) => this.#reportWidth(panel)),
      ...PANELS.map((panel) => this.#followRoom(panel)),
    ]
    return () => {
      for (const dispose of disposers) dispose()
      runInAction(() => {
        for (const { name } of PANELS) room.setWidth(name, 0)
        room.setPagesAcross(1)
      })
    }
  }

  #reportWidth(panel: Panel) {
    const { state } = this.reader
    const shownWidth = () => (state[panel.openField] ? state[panel.widthField] : 0)
    this.room.setWidth(panel.name, this.#folded.has(panel) ? state[panel.widthField] : shownWidth())
    return reaction(shownWidth, (width) => {
      if (this.#foldingInProgress.delete(panel)) return
      this.#folded.delete(panel)
      this.room.setWidth(panel.name, width)
      if (width) this.room.request(panel.name)
    })
  }

  #followRoom(panel: Panel) {
    const { reader, room } = this
    return reaction(
      () => room.isFolded(panel.name),
      (isFolded) => {
        const mustChange = isFolded ? reader.state[panel.openField] : this.#folded.has(panel)
        if (!mustChange) return
        if (isFolded) this.#folded.add(panel)
        else this.#folded.delete(panel)
        this.#foldingInProgress.add(panel)
        reader.update({ [panel.openField]: !isFolded })
      },
      { fireImmediately: true },
    )
  }
}
