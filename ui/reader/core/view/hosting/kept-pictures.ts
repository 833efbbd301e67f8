import type { ViewerApplication } from '../../../../../base/pdf/types'

type Pages = Pick<ViewerApplication, 'setHidden' | 'releasePictures'>

/** One flips back and forth between two documents, so those that were left last keep the pictures of their pages. */
const KEPT_DOCUMENTS = 2

/** Releasing takes up to 70 ms, and the document that has taken the place is drawn first. */
const RELEASE_DELAY_MS = 2000

/** Hidden documents with their pictures, the one left last at the end. */
const kept: Pages[] = []

export function leave(pages: Pages) {
  forget(pages)
  pages.setHidden(true)
  kept.push(pages)
  if (kept.length > KEPT_DOCUMENTS) setTimeout(releaseOldest, RELEASE_DELAY_MS)
}

function releaseOldest() {
  while (kept.length > KEPT_DOCUMENTS) kept.shift()?.releasePictures()
}

export function comeBack(pages: Pages) {
  forget(pages)
  pages.setHidden(false)
}

/** It is closed. */
export function forget(pages: Pages) {
  const index = kept.indexOf(pages)
  if (index >= 0) kept.splice(index, 1)
}
