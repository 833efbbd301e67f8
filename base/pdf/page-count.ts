/** The longest real documents have tens of thousands of pages. A small malicious PDF can claim billions. */
export const MAX_PAGES = 100_000

/** Throws the same error as the PDF engine for a damaged file. */
export function checkPageCount(count: number) {
  if (count <= MAX_PAGES) return
  throw Object.assign(new Error(`The PDF is damaged: it claims ${count} pages`), {
    name: 'InvalidPDFException',
  })
}
