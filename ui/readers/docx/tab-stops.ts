// Puts tabs where Word has them. The renderer calculates their widths half a second after it has drawn the pages. It
// takes the left margin of a paragraph for a part of its box, and doesn't know the tab stop at the end of a hanging
// indent, where the text of a list item or a definition begins.
import { pixels } from './export/inline-html'

export function placeTabStops(wrapper: Element) {
  const paragraphs = wrapper.querySelectorAll<HTMLElement>('p[class*="docx-num-"], p:has(.docx-tab-stop)')
  // All are measured before any is changed, so that the styles are calculated once.
  const measured = [...paragraphs].map((paragraph) => {
    const { marginLeft, textIndent, borderWidth } = getComputedStyle(paragraph)
    return { paragraph, marginLeft, hanging: -pixels(textIndent), hasBorder: pixels(borderWidth) > 0 }
  })
  for (const { paragraph, marginLeft, hanging, hasBorder } of measured) {
    const tab = paragraph.querySelector<HTMLElement>('.docx-tab-stop')
    if (hanging > 0) {
      paragraph.style.tabSize = `${hanging}px`
      // In a list item, the number already goes to the end of the indent.
      if (tab && !paragraph.matches('[class*="docx-num-"]')) tab.dataset.hanging = ''
    }
    if (!tab || hasBorder || pixels(marginLeft) <= 0) continue
    paragraph.style.paddingLeft = marginLeft
    paragraph.style.marginLeft = '0'
    paragraph.style.backgroundClip = 'content-box'
  }
}
