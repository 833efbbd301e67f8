// Aligns the entries of a table of contents: a title, dots, and a page number at the right edge. The renderer puts the
// number where it is on paper, so that titles would wrap in a narrower reader.

const PAGE_NUMBER = /^\s*(?:\d+|[ivxlcdm]+)\s*$/i

export function alignContentsEntries(wrapper: Element) {
  for (const paragraph of wrapper.querySelectorAll<HTMLElement>('p:has(.docx-tab-stop)')) {
    const leader = [...paragraph.querySelectorAll<HTMLElement>('.docx-tab-stop')].at(-1)
    if (!leader || !PAGE_NUMBER.test(textAfter(leader, paragraph))) continue
    paragraph.classList.add('docx-contents-entry')
    leader.parentElement?.classList.add('docx-leader')
  }
}

function textAfter(element: Element, paragraph: Element): string {
  const range = element.ownerDocument.createRange()
  range.setStartAfter(element)
  range.setEnd(paragraph, paragraph.childNodes.length)
  return range.toString()
}
