// Reads the tags of untrusted markup in a time that grows only with its length. Parsers that build a tree, and regular
// expressions, take minutes for a megabyte that is nested deeply or never closes a tag.
import { Tokenizer } from 'htmlparser2'

export interface XmlTag {
  kind: 'open' | 'close' | 'empty'
  /** Includes the prefix, if there is one. */
  name: string
  attributes: Map<string, string>
  /** The index after the tag's name for closing tags, and after its last character for all others. */
  end: number
}

export function readTags(xml: string): XmlTag[] {
  const tags: XmlTag[] = []
  let name = ''
  let attributes = new Map<string, string>()
  let attribute = { name: '', value: '' }
  const ignore = () => {}
  const tokenizer = new Tokenizer(
    { xmlMode: true },
    {
      onopentagname(start, end) {
        name = xml.slice(start, end)
        attributes = new Map()
      },
      onattribname(start, end) {
        attribute = { name: xml.slice(start, end), value: '' }
      },
      onattribdata(start, end) {
        attribute.value += xml.slice(start, end)
      },
      onattribentity(codePoint) {
        attribute.value += String.fromCodePoint(codePoint)
      },
      onattribend: () => attributes.set(attribute.name, attribute.value),
      onopentagend: (last) => tags.push({ kind: 'open', name, attributes, end: last + 1 }),
      onselfclosingtag: (last) => tags.push({ kind: 'empty', name, attributes, end: last + 1 }),
      onclosetag: (start, end) =>
        tags.push({ kind: 'close', name: xml.slice(start, end), attributes: new Map(), end }),
      oncdata: ignore,
      oncomment: ignore,
      ondeclaration: ignore,
      onprocessinginstruction: ignore,
      ontext: ignore,
      ontextentity: ignore,
      onend: ignore,
    },
  )
  tokenizer.write(xml)
  return tags
}

/**
 * Returns the attributes of all elements of that name. Their prefix is ignored, because some books give every element
 * one.
 */
export const findElements = (tags: XmlTag[], localName: string): Map<string, string>[] =>
  tags
    .filter(
      ({ kind, name }) => kind !== 'close' && name.slice(name.indexOf(':') + 1).toLowerCase() === localName,
    )
    .map(({ attributes }) => attributes)

/**
 * Makes a well-formed document from the beginning of one. Everything after its last closing tag is cut off, and open
 * elements are closed.
 */
export function closeXml(beginning: string): string {
  const tags = readTags(beginning)
  const kept = tags.slice(0, tags.findLastIndex(({ kind }) => kind !== 'open') + 1)
  const last = kept.at(-1)
  if (!last) return ''
  const open: string[] = []
  for (const { kind, name } of kept) {
    if (kind === 'open') open.push(name)
    if (kind === 'close') open.pop()
  }
  const closingTags = open.reverse().map((name) => `</${name}>`)
  return beginning.slice(0, last.end) + (last.kind === 'close' ? '>' : '') + closingTags.join('')
}
