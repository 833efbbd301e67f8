import { makeAutoObservable } from 'mobx'

/** Shows a page of A4 or Letter at 80 % of its size. A smaller one is hard to read. */
const READABLE_PAGE_WIDTH_PX = 700

/**
 * The panels beside a document, in the order in which they are folded away, with the width that they must leave for a page.
 * The list of annotations is open only if the user wants it, so it stays longer.
 */
const PAGE_WIDTHS = {
  thumbnails: READABLE_PAGE_WIDTH_PX,
  sidebar: READABLE_PAGE_WIDTH_PX,
  sidePanel: READABLE_PAGE_WIDTH_PX,
  annotations: 480,
}

export type PanelName = keyof typeof PAGE_WIDTHS

const PANELS = Object.keys(PAGE_WIDTHS) as PanelName[]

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
    const { widths, requested, pagesAcross } = this
    const candidates = [...PANELS.filter((panel) => !requested.includes(panel)), ...requested.slice(0, -1)]
    let left = PANELS.reduce((rest, panel) => rest - widths[panel], this.windowWidth)
    const folded: PanelName[] = []
    for (const panel of candidates) {
      if (left >= pagesAcross * PAGE_WIDTHS[panel]) continue
      folded.push(panel)
      left += widths[panel]
    }
    // The last panel may have been so wide that some of those before it have room again.
    return folded.reverse().filter((panel) => {
      const hasRoom = left - widths[panel] >= pagesAcross * PAGE_WIDTHS[panel]
      if (hasRoom) left -= widths[panel]
      return !hasRoom
    })
  }
}

export const panelRoom = new PanelRoom()
