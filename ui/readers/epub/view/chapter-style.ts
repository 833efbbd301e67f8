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

const PICTURES = 'img, svg, video'
const PICTURE_INDENTS = ['text-indent', 'margin-left', 'margin-right']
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

/**
 * Resets positioned elements and negative margins, because such elements would cover other pages. Tells the style sheet
 * how much room there is beside a picture, because a wider one would be cut off.
 */
export function fixHtmlStructure(content: Document) {
  const changes: [element: HTMLElement, property: string, value: string][] = []
  for (const element of content.body.querySelectorAll<HTMLElement>(':not(svg *, math, math *)')) {
    const { position, margin } = getComputedStyle(element)
    if (position === 'absolute' || position === 'fixed') changes.push([element, 'position', 'static'])
    if (margin.includes('-')) changes.push([element, 'margin', '0'])
    if (element.matches(PICTURES)) changes.push([element, '--sivu-picture-indent', indentOf(element)])
  }
  // All elements are read before the first is changed, because each change would force a new layout for the next read.
  for (const [element, property, value] of changes) element.style.setProperty(property, value, 'important')
}

/** Returns the width of the margins and of the indent of the first line, which follows the size of the text. */
function indentOf(picture: Element): string {
  const styles = picture.computedStyleMap() // Unlike `getComputedStyle`, it does not turn "auto" into the room there is.
  const fontSize = Number.parseFloat(getComputedStyle(picture).fontSize)
  const lengths = PICTURE_INDENTS.flatMap((name) => {
    const length = styles.get(name)
    if (!length || !('unit' in length && 'value' in length) || Number(length.value) <= 0) return []
    return length.unit === 'percent' ? `${length.value}%` : `${Number(length.value) / fontSize}em`
  })
  return `calc(${['0px', ...lengths].join(' + ')})`
}
