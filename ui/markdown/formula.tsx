import katex from 'katex'
import 'katex/dist/katex.min.css'
import { memo } from 'react'
import { mathRendererOptions } from './math-options'

interface FormulaProps {
  /** Its TeX. */
  children: string
  /** On lines of its own. */
  displayMode?: boolean
}

/** While an answer grows, the formulas that it has already stay as they are. */
export const Formula = memo(function Formula({ children, displayMode }: FormulaProps) {
  const html = typeset(children, displayMode)
  if (html === undefined) return <code>{children}</code>
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter's own; nothing in a formula becomes an element
  return <span dangerouslySetInnerHTML={{ __html: html }} />
})

/** Nothing for the few formulas that it stumbles over; of a wrong one it shows the source by itself. */
function typeset(source: string, displayMode?: boolean): string | undefined {
  try {
    const macros = { ...mathRendererOptions.macros } // a formula may define more, for itself
    return katex.renderToString(source, { ...mathRendererOptions, macros, displayMode })
  } catch (error) {
    console.warn('A formula cannot be drawn:', error)
  }
}
