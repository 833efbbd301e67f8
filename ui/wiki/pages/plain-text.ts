// Markdown as plain text, for previews, list items and cells of tables.

const IMAGE = /!\[[^\]]*\]\([^)]+\)/g
const LINK = /\[([^\]]+)\]\([^)]+\)/g
const CODE = /(`+)(.+?)\1/g
/** A blank beside an asterisk makes it a sign of multiplication. */
const EMPHASIS = /(\*{1,3})(?=\S)(.*?[^\s*])\1/g
/** Within a word an underscore belongs to it. */
const UNDERSCORE_EMPHASIS = /(?<![\p{L}\p{N}_])(_{1,3})(?=\S)(.*?[^\s_])\1(?![\p{L}\p{N}_])/gu
const LEADING_MARKS = /^(?:#{1,6}\s+|>\s*)+/
const FORMULA = /\$\$[^$]+\$\$|\$[^$\n]+\$/g
/** Stands for a formula while marks are being removed; no text contains it. */
const PLACEHOLDER = '\uE000'

export const normalizeLine = (line: string) => line.trimEnd()

/** Removes marks only where they are Markdown's: "x > -3", "2 * 3", "2024-11-21" and formulas stay. */
export function stripMarkdown(text: string): string {
  const formulas = text.match(FORMULA) ?? []
  return text
    .replace(FORMULA, () => PLACEHOLDER)
    .replace(IMAGE, '')
    .replace(LINK, '$1')
    .replace(CODE, '$2')
    .replace(EMPHASIS, '$2')
    .replace(UNDERSCORE_EMPHASIS, '$2')
    .replaceAll(PLACEHOLDER, () => formulas.shift() ?? '')
    .replace(/\s+/g, ' ')
    .trim()
}

/** The marks that make a line a heading or a quotation. */
export const stripLeadingMarks = (line: string) => line.replace(LEADING_MARKS, '')
