import { makeAutoObservable } from 'mobx'

/** A narrower page cannot be read. */
const MIN_PAGE_WIDTH_PX = 480

/** The panels beside a document, in the order in which they are folded away. */
const PANELS = ['thumbnails', 'sidebar', 'sidePanel', 'annotations'] as const

export type PanelName = (typeof PANELS)[number]

/**
 * Shares the window's width between a document and the panels beside it. Each panel reports the width that it would
 * like, and hides while it is folded; it comes back by itself when there is room again.
 */
export class PanelRoom {
  private windowWidth = Number.POSITIVE_INFINITY
  private isDocumentShown = false
  private pagesAcross = 1
  private readonly widths = { thumbnails: 0, sidebar: 0, sidePanel: 0, annotations: 0 }
  /** The panels that the user has asked for at this size of the window, the latest last. */
  private requested: PanelName[] = []

  constructor() {
    makeAutoObservable(this)
  }

  isFolded(panel: PanelName): boolean {
    return this.folded.includes(panel)
  }

  /** The width is 0 for a panel that the user has closed. */
  setWidth(panel: PanelName, width: number) {
    this.widths[panel] = width
    if (!width) this.requested = this.requested.filter((other) => other !== panel)
  }

  /** The user has opened or resized the panel: it is shown even without room, and the others are folded first. */
  request(panel: PanelName) {
    this.requested = [...this.requested.filter((other) => other !== panel), panel]
  }

  setWindowWidth(width: number) {
    if (width !== this.windowWidth) this.requested = []
    this.windowWidth = width
  }

  setDocumentShown(isShown: boolean) {
    this.isDocumentShown = isShown
  }

  /** How many pages stand side by side in the shown document; each of them needs the minimum width. */
  setPagesAcross(count: number) {
    if (count !== this.pagesAcross) this.requested = []
    this.pagesAcross = count
  }

  private get folded(): PanelName[] {
    if (!this.isDocumentShown) return []
    const { widths, requested } = this
    const candidates = [...PANELS.filter((panel) => !requested.includes(panel)), ...requested.slice(0, -1)]
    const wanted = PANELS.reduce((sum, panel) => sum + widths[panel], this.pagesAcross * MIN_PAGE_WIDTH_PX)
    let missing = wanted - this.windowWidth
    const folded: PanelName[] = []
    for (const panel of candidates) {
      if (missing <= 0) break
      folded.push(panel)
      missing -= widths[panel]
    }
    return folded
  }
}

export const panelRoom = new PanelRoom()
