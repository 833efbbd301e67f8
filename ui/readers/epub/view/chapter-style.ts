// Sets the style of a chapter in its frame, which the window's style sheets do not reach.
import { TRANSLATION_COLOR } from '../../text-blocks'
import chapterCss from './chapter.css?inline'

export interface Appearance {
  /** 1 is the book's own size. */
  scale: number
  isDark: boolean
}

export interface PageSize {
  width: number
  height: number
}

const THEME_VARIABLES = ['--ink', '--pen', '--text-selection']

export function addChapterStyle(page: Document) {
  const sheet = page.createElement('style')
  sheet.textContent = chapterCss
  page.head.append(sheet)
}

export function applyAppearance(
  { documentElement }: Document,
  { scale, isDark }: Appearance,
  size: PageSize,
) {
  const theme = getComputedStyle(document.documentElement)
  const { style, dataset } = documentElement
  for (const name of THEME_VARIABLES) style.setProperty(name, theme.getPropertyValue(name))
  style.setProperty('--sivu-translation', isDark ? theme.getPropertyValue('--ink-faint') : TRANSLATION_COLOR)
  style.setProperty('--sivu-font-size', `${Math.round(scale * 100)}%`)
  style.setProperty('--sivu-page-width', `${size.width}px`)
  style.setProperty('--sivu-page-height', `${size.height}px`)
  dataset.sivuTheme = isDark ? 'dark' : 'light'
}

/** Resets positioned elements and negative margins, because such elements would cover other pages. */
export function fixHtmlStructure(content: Document) {
  const changes: [element: HTMLElement, property: string, value: string][] = []
  for (const element of content.body.querySelectorAll<HTMLElement>(':not(svg *, math, math *)')) {
    const { position, margin } = getComputedStyle(element)
    if (position === 'absolute' || position === 'fixed') changes.push([element, 'position', 'static'])
    if (margin.includes('-')) changes.push([element, 'margin', '0'])
  }
  // All elements are read before the first is changed, because each change would force a new layout for the next read.
  for (const [element, property, value] of changes) element.style.setProperty(property, value, 'important')
}
