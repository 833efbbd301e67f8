// Converts the content of one paragraph to a flat sequence of runs, each with its complete style in its own tags.
import { escape as escapeHtml } from 'es-toolkit'
import { pictureHtml } from './picture-html'

/** Properties of an element that apply to the text in it although CSS does not inherit them. */
interface Decoration {
  tags: string[]
  background?: string
  link?: string
}

/** The font of most of the text. */
export interface BodyFont {
  size: string
  family: string | undefined
}

interface InlineOptions {
  prefix?: string
  without?: Element | null
  /**
   * Text in this font does not name it again. Undefined for headings, which have a font of their own, so that all their
   * text names it.
   */
  bodyFont?: BodyFont
}

interface Run {
  open: string
  close: string
  html: string
}

const POINTS_PER_PIXEL = 0.75
const MIN_BOLD_WEIGHT = 600
const DEFAULT_COLOR = '#000000'

export async function inlineHtml(
  paragraph: Element,
  { prefix = '', without, bodyFont }: InlineOptions = {},
): Promise<string> {
  const runs: (Run | Promise<string>)[] = []
  const addMarkup = (html: string) => runs.push({ open: '', close: '', html })
  let unwrittenPrefix = prefix

  const addText = (text: string, { tags }: TextLook) => {
    for (const [index, line] of (unwrittenPrefix + text).split('\n').entries()) {
      if (index > 0) addMarkup('<br>')
      const last = runs.at(-1)
      if (last && 'open' in last && last.open === tags.open) last.html += escapeHtml(line)
      else runs.push({ ...tags, html: escapeHtml(line) })
    }
    unwrittenPrefix = ''
  }

  const visit = (node: Node, parentLook: TextLook) => {
    if (node.nodeType === Node.TEXT_NODE && node.nodeValue) addText(node.nodeValue, parentLook)
    if (node.nodeType !== Node.ELEMENT_NODE || node === without) return
    const element = node as Element
    const look = parentLook.ofChild(element)
    // A table of contents hides its tabs and draws dots in place of them.
    if (element.matches('.docx-tab-stop')) {
      if (element.textContent) addText('\t', parentLook)
      return
    }
    if (look.isHidden) return
    if (element.matches('img, image')) runs.push(pictureHtml(element))
    else if (element.matches('br')) addMarkup('<br>')
    // The writer knows no text above other text.
    const isReading = element.localName === 'rt'
    if (isReading) addText('(', parentLook)
    for (const child of element.childNodes) visit(child, isReading ? parentLook : look)
    if (isReading) addText(')', parentLook)
  }

  const look = new TextLook(getComputedStyle(paragraph), { tags: [] }, bodyFont)
  for (const child of paragraph.childNodes) visit(child, look)
  const parts = runs.map((run) => ('open' in run ? run.open + run.html + run.close : run))
  return (await Promise.all(parts)).join('')
}

/** The style of an element's own text. */
class TextLook {
  readonly isHidden: boolean
  readonly #children = new Map<string, TextLook>()
  #tags: Omit<Run, 'html'> | undefined

  constructor(
    private readonly style: CSSStyleDeclaration,
    private readonly decoration: Decoration,
    private readonly bodyFont: BodyFont | undefined,
  ) {
    this.isHidden = style.display === 'none'
  }

  get tags(): Omit<Run, 'html'> {
    this.#tags ??= runTags(this.style, this.decoration, this.bodyFont)
    return this.#tags
  }

  /**
   * Caches the styles of spans, because Word splits a sentence into many runs with the same style, and computed styles
   * are slow to read.
   */
  ofChild(element: Element): TextLook {
    if (element.localName !== 'span') return this.#readChild(element)
    // The document's rules depend on nothing else.
    const key = `${element.getAttribute('class')} ${element.getAttribute('style')}`
    const look = this.#children.get(key) ?? this.#readChild(element)
    this.#children.set(key, look)
    return look
  }

  #readChild(element: Element): TextLook {
    const style = getComputedStyle(element)
    return new TextLook(style, decorate(this.decoration, element, style), this.bodyFont)
  }
}

function decorate(outer: Decoration, element: Element, style: CSSStyleDeclaration): Decoration {
  const { textDecorationLine, verticalAlign } = style
  const tags = [
    textDecorationLine.includes('underline') && 'u',
    textDecorationLine.includes('line-through') && 's',
    verticalAlign === 'super' && 'sup',
    verticalAlign === 'sub' && 'sub',
  ].filter((tag) => tag !== false)
  return {
    tags: [...new Set([...outer.tags, ...tags])],
    background: hexColor(style.backgroundColor) ?? outer.background,
    link: outsideAddress(element) ?? outer.link,
  }
}

/**
 * Returns the address of an external link. It is percent-encoded instead of escaped, because the writer decodes no
 * entities in attributes.
 */
function outsideAddress(element: Element): string | undefined {
  const address = element.localName === 'a' ? element.getAttribute('href')?.trim() : undefined
  if (!address || !/^(https?|mailto):/i.test(address)) return undefined
  return address.replace(/["<>\s]/g, encodeURIComponent)
}

/** Each property of a run takes the writer about as long as its text, so it gets only those that change something. */
function runTags(
  style: CSSStyleDeclaration,
  { tags, background, link }: Decoration,
  bodyFont: BodyFont | undefined,
): Omit<Run, 'html'> {
  const isRaised = tags.includes('sup') || tags.includes('sub') // Word makes raised and lowered text smaller by itself.
  const color = hexColor(style.color)
  const { size, family } = fontOf(style)
  const look = styleAttribute({
    color: (link || color !== DEFAULT_COLOR) && color, // A link without a colour would become blue.
    'background-color': background,
    'font-size': !isRaised && size !== bodyFont?.size && size,
    'font-family': family !== bodyFont?.family && family,
  })
  const names = [...tags]
  if (Number(style.fontWeight) >= MIN_BOLD_WEIGHT) names.push('b')
  if (style.fontStyle !== 'normal') names.push('i')
  let [open, close] = look ? [`<span${look}>`, '</span>'] : ['', '']
  for (const name of names) [open, close] = [`<${name}>${open}`, `${close}</${name}>`]
  return link ? { open: `<a href="${link}">${open}`, close: `${close}</a>` } : { open, close }
}

export const fontOf = ({ fontSize, fontFamily }: CSSStyleDeclaration): BodyFont => ({
  size: `${Math.round(pixels(fontSize) * POINTS_PER_PIXEL * 2) / 2}pt`,
  family: fontFamily.split(',')[0]?.replace(/[^\p{L}\p{N} -]/gu, ''),
})

/** Leaves out properties without a value. */
export function styleAttribute(properties: Record<string, string | false | undefined>): string {
  const declarations = Object.entries(properties).flatMap(([name, value]) =>
    value ? [`${name}:${value}`] : [],
  )
  return declarations.length ? ` style="${declarations.join(';')}"` : ''
}

/** Converts a computed colour. Returns undefined for a transparent one. */
export function hexColor(color: string): string | undefined {
  const channels = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(color)?.slice(1)
  return channels && `#${channels.map((channel) => Number(channel).toString(16).padStart(2, '0')).join('')}`
}

export const pixels = (length: string) => Number.parseFloat(length) || 0
