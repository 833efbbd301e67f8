// Fits the pages to the width of the reader instead of the width of their paper. Content that is too wide, such as a
// table or a landscape page, is drawn smaller instead of being cut off.

const MAX_PAGE_WIDTH_REM = 56
const WIDE_CONTENT_MARGIN_PX = 24 // Content that is too wide covers the margin of the page.

/** Fits the pages again when the width of the reader changes. Returns a function that stops this. */
export function fitPages(wrapper: HTMLElement): () => void {
  let width = 0
  const observer = new ResizeObserver(() => {
    if (wrapper.clientWidth === width) return
    width = wrapper.clientWidth
    // All are reset before any is measured, so that the document is laid out twice and not once for each page.
    const pages = [...wrapper.querySelectorAll<HTMLElement>('section.docx')]
    for (const page of pages) scale(page, 1)
    const scales = pages.map(({ clientWidth, scrollWidth }) =>
      scrollWidth > clientWidth ? clientWidth / (scrollWidth + WIDE_CONTENT_MARGIN_PX) : 1,
    )
    for (const [index, page] of pages.entries()) scale(page, scales[index] ?? 1)
  })
  observer.observe(wrapper)
  return () => observer.disconnect()
}

function scale({ style }: HTMLElement, factor: number) {
  const isScaled = factor > 0 && factor < 1
  style.zoom = isScaled ? String(factor) : ''
  style.maxWidth = isScaled ? `${MAX_PAGE_WIDTH_REM / factor}rem` : ''
}
