// Helpers for the Markdown of all generated pages.

/** Separates elements that are paragraphs of their own. */
export const BLOCK_BREAK = '\n\n'

const USAGE_HEADING = '## 这页怎么用'

/** Every generated page begins with this section, which the page's frame finds by its heading. */
export const usageSection = (...hints: string[]) => [USAGE_HEADING, ...hints.map((hint) => `- ${hint}`)]

/** Joins lines and leaves out the empty ones. */
export const joinPresent = (lines: readonly (string | false | undefined)[]) =>
  lines.filter(Boolean).join('\n')

/** Returns the list, or a single fallback line if it is empty. */
export const orElse = (lines: readonly string[], fallback: string) => (lines.length ? lines : [fallback])

/** Removes line breaks from a name, since they would end the heading or list item that contains it. */
export const oneLine = (text = '') => text.replace(/\s+/g, ' ').trim()

/** Replaces pipes by full-width ones, since the views split a table row at every pipe, escaped or not. */
export const tableCell = (text?: string) => oneLine(text).replaceAll('|', '｜')
