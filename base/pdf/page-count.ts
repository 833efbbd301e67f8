/** The longest real documents have tens of thousands. A few nested lists that repeat each other claim billions. */
export const MAX_PAGES = 100_000

/** Throws what the PDF engine throws for any other damaged file. */
export function checkPageCount(count: number) {
  if (count <= MAX_PAGES) return
  throw Object.assign(new Error(`The PDF is damaged: it claims ${count} pages`), {
    name: 'InvalidPDFException',
  })
}
