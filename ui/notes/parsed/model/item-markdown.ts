// The items of a converted document as Markdown, one by one or as a whole text.
import { encodePath } from '../../../common/addresses'
import type { ReadingMode } from '../../../translation'
import { convertHTMLTableToMarkdown } from './html-table'
import {
  type Captions,
  captionsOf,
  hasParseItemTranslation,
  type ItemContent,
  isPageNumber,
  type ParseItem,
  type TranslationFields,
} from './parse-item'

/** Some converters escape the number of a list's entry, which would then read as text. */
const LIST_NUMBER = /^(\d{1,9})\\?([.)])(?=\s)/
const ENTRY_MARK = /^(?:-|\d{1,9}[.)]) /

/** `translations` are keyed by the position of their item. Pages are separated by a horizontal rule. */
export function convertJSONToMarkdown(
  items: ParseItem[],
  mode: ReadingMode,
  translations?: ReadonlyMap<number, TranslationFields>,
): string {
  const blocks = items.flatMap((item, position) => {
    const startsPage = position > 0 && item.page_idx !== items[position - 1]?.page_idx
    const fields = mode === 'original' ? undefined : translations?.get(position)
    const translated = hasParseItemTranslation(fields) ? renderParseItemMarkdown(item, fields) : ''
    const original = mode === 'translated' && translated ? '' : renderParseItemMarkdown(item)
    const isEntry = item.type === 'text' && translated && ENTRY_MARK.test(original)
    return [
      startsPage ? '---' : '',
      ...(isEntry ? [withinEntry(original, translated)] : [original, translated]),
    ]
  })
  return joinMarkdownBlocks(blocks)
}

/** As an entry of its own, the translation would be counted, so that the second entry of the list would have the number 3. */
function withinEntry(entry: string, translation: string): string {
  const indent = ' '.repeat(ENTRY_MARK.exec(entry)?.[0].length ?? 0)
  return `${entry}\n\n${translation.replace(ENTRY_MARK, '').replace(/^(?=.)/gm, indent)}`
}

/** Returns the original text or, with `fields`, the translation. */
export function renderParseItemMarkdown(item: ItemContent, fields: TranslationFields = {}): string {
  const { translatedText } = fields
  const translated = translatedText?.trim()
  switch (item.type) {
    case 'text':
      return buildTextMarkdown(translatedText ?? item.text, item.text_level)
    case 'discarded':
      return ''
    case 'aside_text':
      return (translatedText ?? item.text).trim()
    case 'page_meta':
      return translated || buildPageMetaMarkdown(item)
    case 'list':
      return translated || buildListMarkdown(item.list_items, item.sub_type)
    case 'equation':
      return (translatedText ?? item.text)?.trim() || buildEmbeddedImageMarkdown(item.img_path)
    case 'code':
      return buildCodeMarkdown(item.code_caption, translated || item.code_body, item.guess_lang)
    case 'image':
    case 'table': {
      const captions = captionsOf(item, fields)
      const [alt] = normalizeLines(captions?.captions)
      const body = buildTableMarkdown(item) || buildEmbeddedImageMarkdown(item.img_path, alt)
      return joinMarkdownBlocks([body, buildCaptionsMarkdown(captions)])
    }
  }
}

/** Returns an empty text for everything but tables whose cells are known. */
export const buildTableMarkdown = (item: ItemContent): string =>
  item.type === 'table' && item.table_body?.trim() ? convertHTMLTableToMarkdown(item.table_body) : ''

export function buildCaptionsMarkdown(texts: Captions | undefined): string {
  const footnotes = normalizeLines(texts?.footnotes).map((line) => `> ${line}`)
  return joinMarkdownBlocks([normalizeLines(texts?.captions).join('\n'), footnotes.join('\n')])
}

function buildTextMarkdown(text: string, level = 0): string {
  const trimmed = text.trim()
  return trimmed && level >= 1 ? `${'#'.repeat(Math.min(level, 6))} ${trimmed}` : trimmed
}

function buildPageMetaMarkdown(item: ItemContent & { type: 'page_meta' }): string {
  const text = item.text.trim()
  return text && isPageNumber(item) ? `Page ${text}` : text
}

function buildListMarkdown(entries: string[], subType: string | undefined): string {
  const lines = normalizeLines(entries)
  const isReferences = subType === 'ref_text' || lines.every((line) => /^\[\d+\]/.test(line))
  if (isReferences) return lines.join('\n\n')
  return lines
    .map((line) => (LIST_NUMBER.test(line) ? line.replace(LIST_NUMBER, '$1$2') : `- ${line}`))
    .join('\n')
}

/** A bracket that the caption has escaped already stays as it is. */
const buildEmbeddedImageMarkdown = (path: string | undefined, alt = '') =>
  path
    ? `![${alt.replace(/(?<!\\)[[\]]/g, '\\$&')}](${/^(?:https?|data):/.test(path) ? path : encodePath(path)})`
    : ''

function buildCodeMarkdown(caption: string[], code: string, language = ''): string {
  const body = code.replace(/^\s*\n/, '').trimEnd() // The first line keeps its indent.
  const fence = '`'.repeat(Math.max(3, ...(body.match(/`{3,}/g) ?? []).map(({ length }) => length + 1)))
  const block = body && `${fence}${language.replace(/[`\s]/g, '')}\n${body}\n${fence}`
  return joinMarkdownBlocks([normalizeLines(caption).join('\n'), block])
}

const normalizeLines = (lines: string[] = []) => lines.map((line) => line.trim()).filter(Boolean)

const joinMarkdownBlocks = (blocks: string[]) => normalizeLines(blocks).join('\n\n')
