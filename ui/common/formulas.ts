/**
 * Formulas are plain text between dollar signs; double signs give one its own line. Two prices in a sentence are no
 * formula: what begins right behind a sign must also end right before one, and no digit follows. Neither are a price and
 * a formula in a sentence: where several words begin with a number, no letter follows. Nor are "$3" and "10$" with words
 * between them, but without signs such as "=". Some of the others may be escaped. No formula holds a web address.
 */
export const FORMULA =
  /\$\$(?<displayed>[^$]+)\$\$|\$(?![^$]*:\/\/|\d[^$\\\s\u3000-\uffef]*[\s\u3000-\uffef][^$\\]*\$[A-Za-z\\]|(?=\d(?:[^$\\=<>^_{\u2200-\u22ff＝＜＞]|\\[-+*~&`])*\d\$)[^$]*?(?:\s[A-Za-z]{3}|[\u3040-\ud7af]))(?<inline>[^$\s](?:[^$]*[^$\s])?|\s[^$]+\s)\$(?!\d)/g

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
