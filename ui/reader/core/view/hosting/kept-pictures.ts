import type { ViewerApplication } from '../../../../../base/pdf/types'

type Pages = Pick<ViewerApplication, 'setHidden' | 'releasePictures'>

/** Users switch back and forth between two documents, so the last hidden ones keep the pictures of their pages. */
const KEPT_DOCUMENTS = 2

/** Releasing takes up to 70 ms, and the document that is shown instead must be drawn first. */
const RELEASE_DELAY_MS = 2000

/** Hidden documents that still have their pictures, the last hidden one at the end. */
const kept: Pages[] = []

export function hidePages(pages: Pages) {
  forgetPages(pages)
  pages.setHidden(true)
  kept.push(pages)
  if (kept.length > KEPT_DOCUMENTS) setTimeout(releaseOldest, RELEASE_DELAY_MS)
}

function releaseOldest() {
  while (kept.length > KEPT_DOCUMENTS) kept.shift()?.releasePictures()
}

export function showPages(pages: Pages) {
  forgetPages(pages)
  pages.setHidden(false)
}

/** Called when the document is closed. */
export function forgetPages(pages: Pages) {
  const index = kept.indexOf(pages)
  if (index >= 0) kept.splice(index, 1)
}
