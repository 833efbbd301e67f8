// Converts places between the files of a document. The bilingual file has each original page followed by its translation.
import type { ShownFile } from './annotation-store'
import type { ViewState } from './view'

type Layout = Pick<ViewState, 'scale' | 'left' | 'scrollMode' | 'spreadMode'>

const FULL_WIDTH: Layout = { scale: 'page-width' }
/** Spreads that begin with odd pages put each original on the left of its translation. */
const SIDE_BY_SIDE: Layout = { scale: 'page-width', scrollMode: 0, spreadMode: 1 }

export const isBilingual = (file: ShownFile) => file?.type === 'dual'

export const toOriginalPage = (pageIndex: number, file: ShownFile) =>
  isBilingual(file) ? Math.floor(pageIndex / 2) : pageIndex

export const fromOriginalPage = (pageIndex: number, file: ShownFile) =>
  isBilingual(file) ? pageIndex * 2 : pageIndex

/** Keeps the passage when another file is shown, and the user's own layout while the bilingual file is shown. */
export class ShownPlace {
  #file: ShownFile = null
  #ownLayout = FULL_WIDTH

  get file() {
    return this.#file
  }

  /** Changes the shown file and returns the same passage in it. */
  switchTo(file: ShownFile, place: ViewState): ViewState {
    const keepsLayout = isBilingual(file) === isBilingual(this.#file)
    const original = this.toOriginal(place)
    this.#file = file
    if (keepsLayout) return place
    if (!isBilingual(file)) return original
    const { pageIndex, top, ...layout } = original
    this.#ownLayout = layout
    return { ...SIDE_BY_SIDE, pageIndex: fromOriginalPage(pageIndex, file), top }
  }

  toOriginal(place: ViewState): ViewState {
    if (!isBilingual(this.#file)) return place
    return { ...this.#ownLayout, pageIndex: toOriginalPage(place.pageIndex, this.#file), top: place.top }
  }
}
