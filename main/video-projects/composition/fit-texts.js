// Runs in the composition page before the timeline is built. Shrinks each text until it fits into its box.
const MIN_SIZE_PX = 18
const SINGLE = '.scene-topline strong, .scene-footer span, .scene h2, .scene p, .scene blockquote'
// The texts of a group shrink together, so that the items of a list have the same size.
const GROUPS = '.scene-copy, .cover-panel, .visual-placeholder, .evidence-grid, .quote-source, .closing-pills'
const TEXTS = 'h2, p, blockquote, span, strong'

const isCut = (box) => box.scrollHeight > box.clientHeight + 1 || box.scrollWidth > box.clientWidth + 1

/** Long words are only broken when they fit at no size. */
function fit(texts, isTooLarge) {
  const fullSizes = texts.map((text) => Number.parseFloat(getComputedStyle(text).fontSize))
  for (const overflowWrap of ['', 'anywhere']) {
    for (let scale = 1; ; scale *= 0.96) {
      const sizes = fullSizes.map((size) => Math.min(size, Math.max(MIN_SIZE_PX, size * scale)))
      for (const [index, text] of texts.entries()) {
        Object.assign(text.style, { fontSize: `${sizes[index]}px`, overflowWrap })
      }
      if (!isTooLarge()) return
      if (sizes.every((size) => size <= MIN_SIZE_PX)) break
    }
  }
}

function fitTexts() {
  const root = document.querySelector('#root')
  root.classList.add('is-measured') // Turns off the transforms with which animations begin.
  for (const text of root.querySelectorAll(TEXTS)) text.style.fontSize = ''
  for (const text of document.querySelectorAll(SINGLE)) fit([text], () => isCut(text))
  for (const group of document.querySelectorAll(GROUPS)) {
    const boxes = [group, ...group.querySelectorAll('*')]
    fit([...group.querySelectorAll(TEXTS)], () => boxes.some(isCut))
  }
  root.classList.remove('is-measured')
}

fitTexts()
document.fonts.ready.then(fitTexts)
