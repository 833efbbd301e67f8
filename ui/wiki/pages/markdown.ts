// What the Markdown of all generated pages has in common.

/** Between elements that are paragraphs of their own. */
export const BLOCK_BREAK = '\n\n'

const USAGE_HEADING = '## 这页怎么用'

/** Every generated page begins with this section; the page's frame finds it by its heading. */
export const usageSection = (...hints: string[]) => [USAGE_HEADING, ...hints.map((hint) => `- ${hint}`)]

/** Lines that belong together, without the empty ones. */
export const joinPresent = (lines: readonly (string | false | undefined)[]) =>
  lines.filter(Boolean).join('\n')

/** The list, or one line that stands for an empty one. */
export const orElse = (lines: readonly string[], fallback: string) => (lines.length ? lines : [fallback])

/** A line break in a name would end the heading or the list item that holds it. */
export const oneLine = (text = '') => text.replace(/\s+/g, ' ').trim()

/** The views split a table's row at every pipe, escaped or not; so a pipe in a name becomes a full-width one. */
export const tableCell = (text?: string) => oneLine(text).replaceAll('|', '｜')
