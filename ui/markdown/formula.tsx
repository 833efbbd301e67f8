import katex from 'katex'
import 'katex/dist/katex.min.css'
import { memo } from 'react'
import { mathRendererOptions } from './math-options'

interface FormulaProps {
  /** The TeX source. */
  children: string
  /** Puts the formula on lines of its own. */
  displayMode?: boolean
}

/** Draws a formula. It is memoised, so that finished formulas are not drawn again while an answer grows. */
export const Formula = memo(function Formula({ children, displayMode }: FormulaProps) {
  const html = typeset(children, displayMode)
  if (html === undefined) return <code>{children}</code>
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter's own; nothing in a formula becomes an element
  return <span dangerouslySetInnerHTML={{ __html: html }} />
})

/** Returns undefined for the few formulas on which the typesetter throws. For most wrong ones it returns their source. */
function typeset(source: string, displayMode?: boolean): string | undefined {
  try {
    const macros = { ...mathRendererOptions.macros } // The formula may define more macros for itself.
    return katex.renderToString(source, { ...mathRendererOptions, macros, displayMode })
  } catch (error) {
    console.warn('A formula cannot be drawn:', error)
  }
}
