// Aligns the entries of a table of contents: a title, dots, and a page number at the right edge. The renderer puts the
// number where it is on paper, so that titles would wrap in a narrower reader.

const PAGE_NUMBER = /^\s*(?:\d+|[ivxlcdm]+)\s*$/i
/** A line of a form, such as "Age: 34", with a tab behind the colon. A heading can end like this too, but has a link. */
const LABELLED_NUMBER = /[:：]\s*\d+\s*$/

export function alignContentsEntries(wrapper: Element) {
  for (const paragraph of wrapper.querySelectorAll<HTMLElement>('p:has(.docx-tab-stop)')) {
    const tab = [...paragraph.querySelectorAll<HTMLElement>('.docx-tab-stop')].at(-1)
    if (!tab || !PAGE_NUMBER.test(rangeBehind(tab, paragraph).toString())) continue
    const link = tab.closest('a')
    if (!link && LABELLED_NUMBER.test(paragraph.textContent)) continue
    paragraph.classList.add('docx-contents-entry')
    // The tab may share its run with the title and the number. Extracting these splits the run.
    const entry = link ?? paragraph
    const number = rangeBehind(tab, entry).extractContents()
    const title = wrapper.ownerDocument.createElement('span')
    title.className = 'docx-contents-title'
    const range = wrapper.ownerDocument.createRange()
    range.setStart(entry, 0)
    range.setEndBefore(tab)
    title.append(range.extractContents())
    entry.prepend(title)
    entry.append(number)
    tab.parentElement?.classList.add('docx-leader')
  }
}

function rangeBehind(element: Element, parent: Element): Range {
  const range = element.ownerDocument.createRange()
  range.setStartAfter(element)
  range.setEnd(parent, parent.childNodes.length)
  return range
}
