import { memo } from 'react'
import { useFormulas } from './formulas'

/** Every second part of a text that is split by it is a formula. */
const FORMULA = /\$\$?([^$]+)\$\$?/

/** Plain text with formulas in it, for places where Markdown would bring paragraphs: titles, rows, cells. */
export const FormulaText = memo(function FormulaText({ text }: { text: string }) {
  const parts = text.split(FORMULA)
  const Formula = useFormulas(parts.length > 1)?.Formula
  if (!Formula) return text
  return parts.map((part, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts have no other identity
    index % 2 ? <Formula key={index}>{part}</Formula> : part,
  )
})
