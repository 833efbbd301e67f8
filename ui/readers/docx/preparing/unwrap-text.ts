// Puts text where the renderer reads it. The renderer skips every element that it doesn't expect at a place, with all
// the text in it.
import { elementsOf, unwrap, wordAttribute, wordElement } from './word-elements'

/** Elements that add information to their content. Without them the content stands where it is read. */
const WRAPPERS = ['sdt', 'sdtContent', 'customXml', 'smartTag', 'fldSimple', 'ins', 'moveTo', 'bdo', 'dir']
const NO_CONTENT = new Set(['rPr', 'fldChar', 'instrText'])

export function unwrapText(source: Document) {
  for (const alternatives of elementsOf(source, 'AlternateContent')) chooseAlternative(alternatives)
  // The number in the file is that of one page, and a page header stands on all.
  for (const field of elementsOf(source, 'fldSimple'))
    if (/^\s*PAGE\b/i.test(wordAttribute(field, 'instr') ?? '')) field.remove()
  for (const name of WRAPPERS) elementsOf(source, name).forEach(unwrap)
  for (const link of elementsOf(source, 'hyperlink'))
    if (link.parentElement?.closest('hyperlink')) unwrap(link)
  // An embedded object has a picture of itself.
  for (const object of elementsOf(source, 'object'))
    object.replaceWith(wordElement(source, 'pict', {}, ...object.children))
}

/** Chooses what a file holds for older versions of Word, because the renderer doesn't know newer elements either. */
function chooseAlternative(alternatives: Element) {
  const find = (name: string) => [...alternatives.children].find(({ localName }) => localName === name)
  const fallback = find('Fallback')
  const chosen = fallback?.childElementCount ? fallback : find('Choice')
  alternatives.replaceChildren(...(chosen?.childNodes ?? []))
  unwrap(alternatives)
}

/** Replaces characters that are elements of their own, and keeps the text that shares its run with a field. */
export function replaceCharacters(source: Document) {
  for (const tab of elementsOf(source, 'ptab')) tab.replaceWith(wordElement(source, 'tab'))
  for (const lineBreak of elementsOf(source, 'cr')) lineBreak.replaceWith(wordElement(source, 'br'))
  for (const mark of ['fldChar', 'instrText'].flatMap((name) => elementsOf(source, name))) {
    // The renderer skips the whole run that one of them is in.
    const run = mark.parentElement
    if ([...(run?.children ?? [])].some(({ localName }) => !NO_CONTENT.has(localName))) mark.remove()
  }
}
