// How a chapter looks in its frame, which the window's style sheets do not reach.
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

/** Elements that are positioned, or pulled aside by a negative margin, would lie over other pages. */
export function fixHtmlStructure(content: Document) {
  const changes: [element: HTMLElement, property: string, value: string][] = []
  for (const element of content.body.querySelectorAll<HTMLElement>(':not(svg *, math, math *)')) {
    const { position, margin } = getComputedStyle(element)
    if (position === 'absolute' || position === 'fixed') changes.push([element, 'position', 'static'])
    if (margin.includes('-')) changes.push([element, 'margin', '0'])
  }
  // All reads come first, since each write would cost the next read a layout.
  for (const [element, property, value] of changes) element.style.setProperty(property, value, 'important')
}
