// Draws a Word file into the document of a sealed frame. The renderer copies the file's values into style sheets and
// links unchecked, so its output belongs nowhere else.
import { type Options, parseAsync, renderDocument } from 'docx-preview'
import { addFallbackFonts } from './fallback-fonts'
import pageStyles from './pages.css?inline'
import { keepBodyBookmarks } from './preparing/body-bookmarks'
import { joinFurigana } from './preparing/furigana'
import { type PreparedDocx, prepareDocx } from './preparing/prepare-docx'
import { replaceSymbols } from './symbols'
import { replaceUndrawablePictures } from './undrawable-pictures'

/** One level of one list, as the renderer parses it. */
export interface NumberingLevel {
  id: string
  level: number
  start: number
  /** Word's name for it: "bullet", "decimal", "lowerRoman" … */
  format?: string
  /** The label, in which "%1" stands for the number of the first level. */
  levelText?: string
  /** A picture in place of the label. */
  bullet?: object
}

/** The renderer draws headings and list items as plain paragraphs. These maps identify them by their class names. */
export interface DocStructure {
  headingLevels: Map<string, number>
  numberings: Map<string, NumberingLevel>
}

export interface RenderedDocx extends DocStructure {
  wrapper: HTMLElement
}

interface ParsedStyle {
  name?: string
  /** Set by the rendering. */
  cssName: string
  paragraphProps?: { outlineLevel?: number }
}

const OPTIONS: Partial<Options> & { keepOrigin: boolean } = {
  keepOrigin: true, // Keeps each part's XML beside what was parsed from it.
  experimental: true,
  hideWrapperOnPrint: true,
  ignoreLastRenderedPageBreak: false,
  ignoreWidth: true,
  renderFooters: false,
  renderAltChunks: false,
  useBase64URL: true, // The renderer never revokes a blob address, so its pictures would outlive the tab.
}

const BODY_TEXT_OUTLINE_LEVEL = 9
/** Word takes its bullets from symbol fonts that only Windows and macOS have. */
const SYMBOL_FONT_CHARS = /[\uf000-\uf0ff]/g

export async function renderDocx(bytes: Uint8Array, content: Document): Promise<RenderedDocx> {
  try {
    return await drawPages(await prepareDocx(bytes), content)
  } catch (error) {
    console.warn('The Word file is drawn without its pictures and theme, because the renderer failed:', error)
    return drawPages(await prepareDocx(bytes, { textOnly: true }), content)
  }
}

async function drawPages({ file, standIns }: PreparedDocx, content: Document): Promise<RenderedDocx> {
  const parsed = await parseAsync(file, OPTIONS)
  keepBodyBookmarks(parsed.documentPart._xmlDocument, parsed.documentPart.body.children)
  const styles: ParsedStyle[] = parsed.stylesPart?.styles ?? []
  const levels: NumberingLevel[] = parsed.numberingPart?.domNumberings ?? []
  // The rendering overwrites each style's outline level with that of its base style.
  const headings = styles.map((style) => ({ style, level: headingLevelOf(style) }))
  for (const level of levels) level.levelText &&= level.levelText.replace(SYMBOL_FONT_CHARS, '•')

  const nodes = await renderDocument(parsed, OPTIONS)
  const ownStyles = Object.assign(content.createElement('style'), { textContent: pageStyles })
  content.body.replaceChildren(...nodes)
  addFallbackFonts(content, parsed.fontTablePart?._xmlDocument)
  content.body.append(ownStyles)
  standIns.insertInto(content)
  joinFurigana(content)
  replaceSymbols(content)
  replaceUndrawablePictures(content)
  const wrapper = content.querySelector<HTMLElement>('.docx-wrapper')
  if (!wrapper) throw new Error('The renderer drew no pages')
  return {
    wrapper,
    headingLevels: new Map(headings.flatMap(({ style, level }) => (level ? [[style.cssName, level]] : []))),
    numberings: new Map(levels.map((level) => [numberingClass(level.id, level.level), level])),
  }
}

export const numberingClass = (id: string, level: number) => `docx-num-${id}-${level}`

export function addPageFooters(wrapper: HTMLElement) {
  const pages = wrapper.querySelectorAll('section.docx')
  for (const [index, page] of pages.entries()) {
    const footer = wrapper.ownerDocument.createElement('div')
    footer.className = 'docx-footer'
    footer.textContent = `${index + 1}/${pages.length}`
    page.append(footer)
  }
}

/**
 * Returns the heading level, from 1. The names of Word's own styles are English in every language, but their ids are
 * not.
 */
function headingLevelOf({ name = '', paragraphProps }: ParsedStyle): number | undefined {
  const named = /^heading ([1-9])$/i.exec(name)
  if (named) return Number(named[1])
  const outlineLevel = paragraphProps?.outlineLevel ?? BODY_TEXT_OUTLINE_LEVEL
  return outlineLevel >= 0 && outlineLevel < BODY_TEXT_OUTLINE_LEVEL ? outlineLevel + 1 : undefined
}
