import { joinFormulaLines } from '../common/formulas'
import codeCss from './markdown-code-block.module.css'

const FORMULA = '.katex'
const DISPLAYED = '.katex-display'
const SOURCE = 'annotation[encoding="application/x-tex"]'

/**
 * Copies the selected text with the sources of its formulas. The browser would copy a drawn formula as its single signs,
 * each on a line of its own.
 */
export function copyFormulaSources(event: ClipboardEvent) {
  const selection = document.getSelection()
  if (event.defaultPrevented || !event.clipboardData || !selection?.rangeCount) return
  const range = selection.getRangeAt(0).cloneRange()
  const first = formulaAround(range.startContainer)
  const last = formulaAround(range.endContainer)
  if (first) range.setStartBefore(first)
  if (last) range.setEndAfter(last)
  const copy = document.createElement('div')
  copy.append(range.cloneContents())
  const formulas = copy.querySelectorAll(FORMULA)
  if (selection.isCollapsed || !formulas.length) return
  for (const formula of formulas) {
    const displayed = formula.closest(DISPLAYED)
    const signs = displayed ? '$$' : '$'
    const source = joinFormulaLines(formula.querySelector(SOURCE)?.textContent?.trim() ?? '')
    const whole = displayed ?? formula
    whole.replaceWith(signs + source + signs)
  }
  for (const control of copy.querySelectorAll(`button, .${codeCss.head}`)) control.remove()
  event.clipboardData.setData('text/html', copy.innerHTML)
  event.clipboardData.setData('text/plain', textOf(copy))
  event.preventDefault()
}

const formulaAround = (node: Node) => {
  const element = node instanceof Element ? node : node.parentElement
  return element?.closest(DISPLAYED) ?? element?.closest(FORMULA)
}

/** Returns the text with an empty line between paragraphs and a tab between cells. */
function textOf(element: HTMLElement): string {
  for (const lineBreak of element.querySelectorAll('br')) lineBreak.replaceWith('\n')
  for (const cell of element.querySelectorAll('td, th')) cell.append('\t')
  for (const block of element.querySelectorAll('p, h1, h2, h3, h4, h5, h6, pre, tr'))
    if (!block.textContent.endsWith('\n')) block.append('\n') // Code already has one.
  return element.textContent.trim()
}
