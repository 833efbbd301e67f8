// Fits the pages to the width of the reader instead of the width of their paper. Content that is too wide, such as a
// table or a landscape page, is drawn smaller instead of being cut off.

const MAX_PAGE_WIDTH_REM = 56
const TAB_STOPS_DELAY_MS = 500 // after which the renderer gives tabs their widths
const WIDE_CONTENT_MARGIN_PX = 24 // Content that is too wide covers the margin of the page.
const CONTENT_WIDTH = '--content-width' // for `pages.css`

/** Fits the pages again when the width of the reader changes. Returns a function that stops this. */
export function fitPages(wrapper: HTMLElement): () => void {
  const fit = () => {
    // All are reset before any is measured, so that the document is laid out twice and not once for each page.
    const pages = [...wrapper.querySelectorAll<HTMLElement>('section.docx')]
    for (const page of pages) scale(page, 1)
    const tooWide = pages.flatMap((page) => {
      const { clientWidth, scrollWidth } = page
      if (scrollWidth <= clientWidth) return []
      const contentWidth = page.querySelector('article')?.clientWidth
      return { page, contentWidth, factor: clientWidth / (scrollWidth + WIDE_CONTENT_MARGIN_PX) }
    })
    for (const { page, factor } of tooWide) scale(page, factor)
    // Columns, and tables with a width in percent, have become wider together with the page.
    const stillTooWide = tooWide.filter(({ page }) => page.scrollWidth > page.clientWidth)
    for (const { page, contentWidth } of stillTooWide)
      page.style.setProperty(CONTENT_WIDTH, `${contentWidth}px`)
  }
  let width = 0
  const observer = new ResizeObserver(() => {
    if (wrapper.clientWidth === width) return
    width = wrapper.clientWidth
    fit()
  })
  observer.observe(wrapper)
  const timer = setTimeout(fit, TAB_STOPS_DELAY_MS)
  return () => {
    observer.disconnect()
    clearTimeout(timer)
  }
}

function scale({ style }: HTMLElement, factor: number) {
  const isScaled = factor > 0 && factor < 1
  style.zoom = isScaled ? String(factor) : ''
  style.removeProperty(CONTENT_WIDTH)
  style.maxWidth = isScaled ? `${MAX_PAGE_WIDTH_REM / factor}rem` : ''
}
