interface Hideable {
  setHidden(isHidden: boolean): void
}

/** One flips back and forth between two documents, so those that were left last keep the pictures of their pages. */
const KEPT_DOCUMENTS = 2

/** Of hidden documents, the one left last at the end. All others have given up their pictures. */
const kept: Hideable[] = []

export function leave(document: Hideable) {
  forget(document)
  kept.push(document)
  if (kept.length > KEPT_DOCUMENTS) kept.shift()?.setHidden(true)
}

export function comeBack(document: Hideable) {
  forget(document)
  document.setHidden(false)
}

export function forget(document: Hideable) {
  const index = kept.indexOf(document)
  if (index >= 0) kept.splice(index, 1)
}
