// Reads the text of a Word file as it stands on the page. The XML is searched with patterns instead of parsed, because it
// can be very long and only a few elements matter.
import { wordSymbol } from '../../../base/word-symbols'
import { docxFormulaText } from './docx-formula'

/** These elements stand for a character. A text box begins in the middle of a paragraph. */
const CHARACTERS: Record<string, string> = {
  ...{ tab: '\t', ptab: '\t', br: '\n', cr: '\n', txbxContent: '\n' },
  noBreakHyphen: '\u2011',
}
const RUN_PART =
  /<w:t(?:\s[^<>]*)?>([^<]*)<\/w:t>|<w:(tab|ptab|br|cr|txbxContent|noBreakHyphen|sym)\b([^<>]*)/gi

/** Returns the text of a paragraph, or of another part of the XML, without empty lines. */
export function docxRunText(xml: string): string {
  let text = ''
  for (const [, content = '', name, attributes = ''] of writeOut(xml).matchAll(RUN_PART)) {
    if (name?.toLowerCase() === 'sym') text += symbolOf(attributes)
    else text += name ? (CHARACTERS[name] ?? CHARACTERS[name.toLowerCase()]) : decodeXml(content)
  }
  const lines = text.split('\n').map((line) => line.trim())
  return lines.filter(Boolean).join('\n')
}

const ALTERNATIVE = /<(\/?)mc:(AlternateContent|Fallback)(?=[\s>])[^<>]*(?<!\/)>/g

/**
 * Removes what is there a second time for older versions of Word, such as the text of a text box. An emoji can have text
 * only for them. A text box can have such alternatives in it.
 */
export function removeDuplicates(xml: string): string {
  const kept: string[] = []
  const haveText: boolean[] = [] // For each open alternative.
  let [end, removedDepth] = [0, 0]
  for (const { index, 1: slash, 2: name } of xml.matchAll(ALTERNATIVE)) {
    if (removedDepth) {
      if (name === 'Fallback') removedDepth += slash ? -1 : 1
      if (!removedDepth) end = index
      continue
    }
    const part = xml.slice(end, index)
    kept.push(part)
    end = index
    if (/<w:t[\s>]/.test(part)) haveText.fill(true)
    if (name === 'Fallback') removedDepth = !slash && haveText.at(-1) ? 1 : 0
    else if (slash) haveText.pop()
    else haveText.push(false)
  }
  return kept.join('') + xml.slice(end)
}

/** Replaces everything that is more than a sequence of characters by its text, and removes text that was moved away. */
function writeOut(xml: string): string {
  const asText = (text: string) => `<w:t>${text}</w:t>`
  const withoutMoved = replaceElements(xml, 'w:moveFrom', () => '')
  const withFormulas = replaceElements(withoutMoved, 'm:oMath', (formula) => asText(docxFormulaText(formula)))
  const withFields = replaceElements(withFormulas, 'w:ffData', (field) => asText(fieldState(field)))
  const withFurigana = replaceElements(withFields, 'w:ruby', (ruby) => {
    const [reading = '', characters = ''] = ruby.split('<w:rubyBase>')
    return `${characters}${asText('(')}${reading}${asText(')')}`
  })
  return withFurigana.replaceAll('</w:p>', '<w:br/>') // A table cell or a page header has several paragraphs.
}

/** Stops at an element that isn't closed, so that the time grows only with the length. */
function replaceElements(xml: string, name: string, write: (content: string) => string): string {
  const opening = new RegExp(`<${name}(?=[\\s>])[^<>]*(?<!/)>`, 'g')
  const closing = `</${name}>`
  let result = ''
  let end = 0
  for (let tag = opening.exec(xml); tag; tag = opening.exec(xml)) {
    const contentEnd = xml.indexOf(closing, opening.lastIndex)
    if (contentEnd < 0) break
    result += xml.slice(end, tag.index) + write(xml.slice(opening.lastIndex, contentEnd))
    end = contentEnd + closing.length
    opening.lastIndex = end
  }
  return result + xml.slice(end)
}

function symbolOf(attributes: string): string {
  const code = Number.parseInt(/\sw:char="([^"]*)"/.exec(attributes)?.[1] ?? '', 16)
  const character = code ? String.fromCharCode(code) : ''
  return wordSymbol(/\sw:font="([^"]*)"/.exec(attributes)?.[1] ?? '', character) ?? character
}

/** Returns whether a box in a form is ticked, or which entry of a list is chosen. */
function fieldState(field: string): string {
  const find = (name: string) => new RegExp(`<w:${name}(?:\\sw:val="([^"]*)")?\\s*/>`).exec(field)
  if (field.includes('<w:checkBox>')) {
    const state = find('checked') ?? find('default')
    return state && !['0', 'false', 'off'].includes(state[1] ?? '') ? '☒' : '☐'
  }
  const entries = [...field.matchAll(/<w:listEntry\sw:val="([^"]*)"/g)]
  return entries[Number((find('result') ?? find('default'))?.[1] ?? 0)]?.[1] ?? ''
}

const ENTITIES: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' }

/** Decodes in one pass, so that an "&" from one reference doesn't begin another. */
const decodeXml = (text: string) =>
  text.replace(
    /&(?:#x([0-9a-f]{1,6})|#(\d{1,7})|(lt|gt|quot|apos|amp));/gi,
    (reference, hex, decimal, name) => {
      if (name) return ENTITIES[name.toLowerCase()] ?? reference
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      return code <= 0x10ffff ? String.fromCodePoint(code) : reference
    },
  )
