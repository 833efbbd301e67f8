// Turns lists that were copied from Word into real lists. Word copies them as paragraphs, with the bullets as text and
// the levels in a style of its own.

const ITEM = 'p[style*="mso-list"]'
const SIGN = '[style*="mso-list" i][style*="ignore" i]'
const NUMBER = /\p{N}|\p{L}+[.)、．]/u // A bullet can be a letter of a font of signs, but no point follows it.

export const hasWordLists = (html: string) => /<p\s[^>]*mso-list:/i.test(html)

export function buildWordLists(page: Document) {
  let lists: HTMLElement[] = [] // The open lists, the outermost first.
  let previous: Element | null = null
  for (const paragraph of page.querySelectorAll<HTMLElement>(ITEM)) {
    const level = Number(/level([1-9])/.exec(paragraph.getAttribute('style') ?? '')?.[1] ?? 1)
    const sign = paragraph.querySelector(SIGN)
    const signText = sign?.textContent ?? ''
    const type = NUMBER.test(signText) ? 'ol' : 'ul'
    sign?.remove()
    if (paragraph.previousElementSibling !== previous) lists = []
    lists = lists.slice(0, level)
    if (lists.length === level && lists.at(-1)?.localName !== type) lists.pop()
    while (lists.length < level) {
      const list = page.createElement(type)
      // A list that goes on behind other text keeps its numbers. In "2.1." the last one counts.
      if (type === 'ol') list.setAttribute('start', /(\d+)\D*$/.exec(signText)?.[1] ?? '1')
      const parent = lists.at(-1)
      if (parent) (parent.lastElementChild ?? parent.appendChild(page.createElement('li'))).append(list)
      else paragraph.before(list)
      lists.push(list)
    }
    const item = page.createElement('li')
    item.append(...paragraph.childNodes)
    lists.at(-1)?.append(item)
    previous = lists[0] ?? null
    paragraph.remove()
  }
}
