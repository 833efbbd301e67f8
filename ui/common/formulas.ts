/**
 * Formulas are plain text between dollar signs; double signs give one its own line. Two prices in a sentence are no
 * formula: what begins right behind a sign must also end right before one, and no digit follows.
 */
export const FORMULA = /\$\$(?<displayed>[^$]+)\$\$|\$(?<inline>[^$\s](?:[^$]*[^$\s])?|\s[^$]+\s)\$(?!\d)/g

/** The formula that begins at `index`, with its signs. */
export function formulaAt(text: string, index: number): string | undefined {
  const formula = new RegExp(FORMULA, 'y')
  formula.lastIndex = index
  return formula.exec(text)?.[0]
}

/** Matches fenced and inline code. Indented code is left out, since models hardly ever write it. */
const CODE = /(```[\s\S]*?(?:```|$)|~~~[\s\S]*?(?:~~~|$)|(`+)(?!`)[\s\S]*?[^`]\2(?!`))/

const outsideCode = (markdown: string, change: (text: string) => string): string =>
  markdown
    .split(CODE)
    .map((part, index) => (index % 3 === 0 ? change(part) : index % 3 === 1 ? part : ''))
    .join('')

/** Most models write `\(x\)` and `\[x\]`, which Markdown would take for escaped brackets. */
export const toDollarSigns = (markdown: string): string =>
  outsideCode(markdown, (text) =>
    text
      .replace(/\\\[\s*((?:(?!\n\s*\n)[\s\S])+?)\s*\\\]/g, (_, formula) => `$$${formula}$$`)
      .replace(/\\\(\s*((?:(?!\n\s*\n)[\s\S])+?)\s*\\\)/g, (_, formula) => `$${formula}$`),
  )

/** The parser takes whatever stands between two dollar signs for a formula, also between two prices. */
export const escapePrices = (markdown: string): string =>
  outsideCode(markdown, (text) =>
    text.replace(new RegExp(`\\\\[\\s\\S]|${FORMULA.source}|\\$`, 'g'), (found) =>
      found === '$' ? '\\$' : found,
    ),
  )
