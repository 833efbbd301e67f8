// Stores where each document was left, so that it opens there again.
import type { ViewLocation, ViewState } from '../../core/view'

const keyOf = (fileId: string) => `reader-${fileId}`

/** Returns the options with which a Reader opens at the stored place. A place without a zoom only leads to its page. */
export function storedPlace(fileId: string): { primaryViewState?: ViewState; location?: ViewLocation } {
  try {
    const place: ViewState | null = JSON.parse(localStorage.getItem(keyOf(fileId)) ?? 'null')
    if (!place || !Number.isInteger(place.pageIndex)) return {}
    return place.scale ? { primaryViewState: place } : { location: { pageIndex: place.pageIndex } }
  } catch {
    return {} // The document then opens at its beginning.
  }
}

export const storePlace = (fileId: string, place: ViewState) =>
  localStorage.setItem(keyOf(fileId), JSON.stringify(place))
