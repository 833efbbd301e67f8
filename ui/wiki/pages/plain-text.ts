// Converts Markdown to plain text for previews, list items and table cells.

const IMAGE = /!\[[^\]]*\]\([^)]+\)/g
const LINK = /\[([^\]]+)\]\([^)]+\)/g
const CODE = /(`+)(.+?)\1/g
/** An asterisk beside a blank is a multiplication sign. */
const EMPHASIS = /(\*{1,3})(?=\S)(.*?[^\s*])\1/g
/** An underscore inside a word is part of the word. */
const UNDERSCORE_EMPHASIS = /(?<![\p{L}\p{N}_])(_{1,3})(?=\S)(.*?[^\s_])\1(?![\p{L}\p{N}_])/gu
const LEADING_MARKS = /^(?:#{1,6}\s+|>\s*)+/
const FORMULA = /\$\$[^$]+\$\$|\$[^$\n]+\$/g
/** Replaces a formula while marks are being removed; no text contains this character. */
const PLACEHOLDER = '\uE000'

export const normalizeLine = (line: string) => line.trimEnd()

/** Removes only marks that belong to Markdown: "x > -3", "2 * 3", "2024-11-21" and formulas are unchanged. */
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

/** Removes the marks of a heading or a quotation. */
export const stripLeadingMarks = (line: string) => line.replace(LEADING_MARKS, '')
