// The content of one paragraph as a flat row of runs, each with its whole look in its own tags.
import { escape as escapeHtml } from 'es-toolkit'
import { pictureHtml } from './picture-html'

/** What an element passes on to its text although CSS does not inherit it. */
interface Decoration {
  tags: string[]
  background?: string
  link?: string
}

interface Run {
  open: string
  close: string
  html: string
}

const POINTS_PER_PIXEL = 0.75
const MIN_BOLD_WEIGHT = 600

export async function inlineHtml(
  paragraph: Element,
  { prefix = '', without }: { prefix?: string; without?: Element | null } = {},
): Promise<string> {
  const runs: (Run | Promise<string>)[] = []
  const addMarkup = (html: string) => runs.push({ open: '', close: '', html })
  let unwrittenPrefix = prefix

  const addText = (text: string, style: CSSStyleDeclaration, decoration: Decoration) => {
    const tags = runTags(style, decoration)
    for (const [index, line] of (unwrittenPrefix + text).split('\n').entries()) {
      if (index > 0) addMarkup('<br>')
      const last = runs.at(-1)
      if (last && 'open' in last && last.open === tags.open) last.html += escapeHtml(line)
      else runs.push({ ...tags, html: escapeHtml(line) })
    }
    unwrittenPrefix = ''
  }

  const visit = (node: Node, parentStyle: CSSStyleDeclaration, decoration: Decoration) => {
    if (node.nodeType === Node.TEXT_NODE && node.nodeValue) addText(node.nodeValue, parentStyle, decoration)
    if (node.nodeType !== Node.ELEMENT_NODE || node === without) return
    const element = node as Element
    const style = getComputedStyle(element)
    if (style.display === 'none') return
    if (element.matches('img, image')) runs.push(pictureHtml(element))
    else if (element.matches('.docx-tab-stop') && element.textContent) addText('\t', style, decoration)
    else if (element.matches('br, p')) addMarkup('<br>') // A paragraph in a paragraph is that of a text box.
    if (element.matches('.docx-tab-stop')) return
    const inner = decorate(decoration, element, style)
    for (const child of element.childNodes) visit(child, style, inner)
  }

  const style = getComputedStyle(paragraph)
  for (const child of paragraph.childNodes) visit(child, style, { tags: [] })
  const parts = runs.map((run) => ('open' in run ? run.open + run.html + run.close : run))
  return (await Promise.all(parts)).join('')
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

/** Percent-encoded, not escaped: the writer decodes no entities in attributes. */
function outsideAddress(element: Element): string | undefined {
  const address = element.localName === 'a' ? element.getAttribute('href')?.trim() : undefined
  if (!address || !/^(https?|mailto):/i.test(address)) return undefined
  return address.replace(/["<>\s]/g, encodeURIComponent)
}

function runTags(style: CSSStyleDeclaration, { tags, background, link }: Decoration): Omit<Run, 'html'> {
  const isRaised = tags.includes('sup') || tags.includes('sub') // Word makes those smaller by itself.
  const look = styleAttribute({
    color: hexColor(style.color),
    'background-color': background,
    'font-size': !isRaised && `${Math.round(pixels(style.fontSize) * POINTS_PER_PIXEL * 2) / 2}pt`,
    'font-family': style.fontFamily.split(',')[0]?.replace(/[^\p{L}\p{N} -]/gu, ''),
  })
  const names = [...tags]
  if (Number(style.fontWeight) >= MIN_BOLD_WEIGHT) names.push('b')
  if (style.fontStyle !== 'normal') names.push('i')
  let [open, close] = [`<span${look}>`, '</span>']
  for (const name of names) [open, close] = [`<${name}>${open}`, `${close}</${name}>`]
  return link ? { open: `<a href="${link}">${open}`, close: `${close}</a>` } : { open, close }
}

/** Leaves out properties without a value. */
export function styleAttribute(properties: Record<string, string | false | undefined>): string {
  const declarations = Object.entries(properties).flatMap(([name, value]) =>
    value ? [`${name}:${value}`] : [],
  )
  return declarations.length ? ` style="${declarations.join(';')}"` : ''
}

/** Of a computed colour; undefined for a transparent one. */
export function hexColor(color: string): string | undefined {
  const channels = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(color)?.slice(1)
  return channels && `#${channels.map((channel) => Number(channel).toString(16).padStart(2, '0')).join('')}`
}

export const pixels = (length: string) => Number.parseFloat(length) || 0
