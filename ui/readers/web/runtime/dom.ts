/** Elements whose content is not text of the page. */
export const NON_TEXT_SELECTOR = 'script, style, noscript, iframe'

/** Contains text that was moved out of the site's own element. No site has styles for an element of this name. */
export const WRAPPER_TAG = 'sivu-text'

export const collapseWhitespace = (text: string | null | undefined) =>
  (text ?? '').replace(/\s+/g, ' ').trim()

export function findContentRoot(): HTMLElement {
  const first = (selector: string) => document.querySelector<HTMLElement>(selector)
  return first('article') ?? first('main') ?? first('[role="main"]') ?? document.body
}

/** Callers with many elements share one `positions` map, so that each row of siblings is counted once. */
export function buildDomPath(element: Element, positions = new Map<Element, number>()): string {
  const steps: string[] = []
  for (let step: Element | null = element; step && step !== document.body; step = step.parentElement) {
    if (!positions.has(step)) countSiblings(step, positions)
    steps.unshift(`${step.tagName.toLowerCase()}:nth-of-type(${positions.get(step)})`)
  }
  return ['body', ...steps].join('>')
}

function countSiblings(element: Element, positions: Map<Element, number>) {
  const counts = new Map<string, number>()
  for (const sibling of element.parentNode?.children ?? [element]) {
    const position = (counts.get(sibling.tagName) ?? 0) + 1
    counts.set(sibling.tagName, position)
    positions.set(sibling, position)
  }
}
