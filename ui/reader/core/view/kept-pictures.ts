import type { ViewerApplication } from '../../../../base/pdf/types'

type Pages = Pick<ViewerApplication, 'setHidden' | 'releasePictures'>

/** One flips back and forth between two documents, so those that were left last keep the pictures of their pages. */
const KEPT_DOCUMENTS = 2

/** Hidden documents with their pictures, the one left last at the end. */
const kept: Pages[] = []

export function leave(pages: Pages) {
  forget(pages)
  pages.setHidden(true)
  kept.push(pages)
  // The document that has taken its place is drawn first.
  if (kept.length > KEPT_DOCUMENTS) requestIdleCallback(releaseOldest)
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
