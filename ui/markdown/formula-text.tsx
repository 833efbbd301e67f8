import { memo } from 'react'
import { useFormulas } from './formulas'

/** Splits a text so that every second part is a formula. */
const FORMULA = /\$\$?([^$]+)\$\$?/

/** Draws plain text with formulas, for titles, rows and cells, where Markdown would add paragraphs. */
export const FormulaText = memo(function FormulaText({ text }: { text: string }) {
  const parts = text.split(FORMULA)
  const Formula = useFormulas(parts.length > 1)?.Formula
  if (!Formula) return text
  return parts.map((part, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts have no other identity
    index % 2 ? <Formula key={index}>{part}</Formula> : part,
  )
})
