import { storeMessage, type TextPair } from '../../common/texts'

/** A smaller box has no room for its text, which is then only its tooltip. */
const MIN_LABELLED = { width: 140, height: 60 }

/** Stands in the page for a drawing that cannot be shown. The size is in pixels, if the file gives one. */
export function placeholder(text: TextPair, { width = 0, height = 0 }): HTMLElement {
  const box = document.createElement('span')
  box.className = 'docx-missing'
  box.role = 'img'
  box.ariaLabel = storeMessage(...text) // The style sheet shows the label. As text of the page it would be translated.
  if (!width || !height) return box
  Object.assign(box.style, { width: `${width}px`, height: `${height}px` })
  if (width < MIN_LABELLED.width || height < MIN_LABELLED.height) {
    box.title = box.ariaLabel
    box.classList.add('docx-missing-small')
  }
  return box
}
