interface FoundFormula {
  index: number
  /** With its signs. */
  source: string
}

export function findFormulas(text: string): FoundFormula[] {
  const found: FoundFormula[] = []
  for (let index = text.indexOf('$'); index >= 0; ) {
    const source = formulaAt(text, index)
    if (source) found.push({ index, source })
    index = text.indexOf('$', index + (source?.length ?? 1))
  }
  return found
}

/**
 * Returns the formula that begins at `index`, with its signs. Formulas are plain text between dollar signs; double signs give
 * one its own line.
 */
export function formulaAt(text: string, index: number): string | undefined {
  const signs = text.startsWith('$$', index) ? '$$' : '$'
  const start = index + signs.length
  const end = text.indexOf('$', start)
  if (text[index] !== '$' || end <= start || !text.startsWith(signs, end)) return undefined
  const isFormula = signs === '$$' || isInlineFormula(text.slice(start, end), text[end + 1] ?? '')
  return isFormula ? text.slice(index, end + signs.length) : undefined
}

/** `content` stands between two single dollar signs, which may also belong to prices. `next` is the character behind them. */
const isInlineFormula = (content: string, next: string) =>
  !isBetweenPrices(content, next) &&
  !containsAddress(content) &&
  !isPriceBeforeFormula(content, next) &&
  !isTextWithTwoPrices(content)

/** "$5 or $10", "$5-$10": a formula has a space at both ends or at neither, and no digit follows. */
const isBetweenPrices = (content: string, next: string) =>
  !/^(?:\S|\S.*\S|\s.+\s)$/s.test(content) || /^\d/.test(next)

const containsAddress = (content: string) => content.includes('://')

/** "$20 for one ($x$": several words begin with a number, and a letter or a command follows. */
const isPriceBeforeFormula = (content: string, next: string) =>
  /^\d[^\\]*$/.test(content) && /[\s\u3000-\uffef]/.test(content) && /^[A-Za-z\\]/.test(next)

/** "$3 each, families 10$": words stand between two numbers, without signs such as "=". Other signs may be escaped. */
const isTextWithTwoPrices = (content: string) =>
  /^\d(?:[^\\=<>^_{\u2200-\u22ff＝＜＞]|\\[-+*~&`])*\d$/.test(content) &&
  /\s[A-Za-z]{3}|[\u3040-\ud7af]/.test(content)

/** Matches fenced and inline code. Indented code is left out, since models hardly ever write it. */
const CODE = /(```[\s\S]*?(?:```|$)|~~~[\s\S]*?(?:~~~|$)|(`+)(?!`)[\s\S]*?[^`]\2(?!`))/

const outsideCode = (markdown: string, change: (text: string) => string): string =>
  markdown
    .split(CODE)
    .map((part, index) => (index % 3 === 0 ? change(part) : index % 3 === 1 ? part : ''))
    .join('')

/**
 * A line that begins with "+ b" would begin a list. Comments are removed, since they would hide the lines after them, but not
 * "50% off" in a text that only looks like a formula and has no sign of TeX.
 */
export const joinFormulaLines = (formula: string): string =>
  formula.replace(/(?<!\\|^[^\\^_{=]*\d)%.*\n/g, '\n').replace(/\s*\n\s*/g, ' ')

/** In a quote, each line of a formula begins with ">". */
const withoutQuoteSigns = (formula: string): string =>
  /\n(?! *>)/.test(formula) ? formula : formula.replace(/\n *>/g, '\n')

/** Most models write `\(x\)` and `\[x\]`, which Markdown would take for escaped brackets. */
export const toDollarSigns = (markdown: string): string =>
  outsideCode(markdown, (text) =>
    text
      .replace(
        /\\\[(\s*(?:(?!\n\s*\n)[\s\S])+?\s*)\\\]/g,
        (_, formula) => `$$${joinFormulaLines(withoutQuoteSigns(formula)).trim()}$$`,
      )
      .replace(/\\\(\s*((?:(?!\n\s*\n)[\s\S])+?)\s*\\\)/g, (_, formula) => `$${formula}$`),
  )
