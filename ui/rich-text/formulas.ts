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
