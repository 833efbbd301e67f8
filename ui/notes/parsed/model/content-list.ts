// The two lists in which converters describe a document: a flat one, and one with a list for each page.
import { JsonFields, requireList } from './json-fields'
import type { ItemContent, PageMetaKind, ParseItem } from './parse-item'

/** Throws at the first invalid item. */
export const parseContentList = (list: unknown): ParseItem[] =>
  requireList(list, 'content-list').map(parseContentItem)

/** Throws at the first invalid page or item. */
export const parseContentListV2 = (pages: unknown): ParseItem[] =>
  requireList(pages, 'content_list_v2').flatMap((page, pageIndex) =>
    requireList(page, `content_list_v2[${pageIndex}]`).map((item, position) =>
      parseV2PageItem(item, pageIndex, position),
    ),
  )

/**
 * The position goes into the path of the item, such as `content-list[3]`, by which an error can be
 * traced to its entry.
 */
function parseContentItem(value: unknown, position: number): ParseItem {
  const item = new JsonFields(value, `content-list[${position}]`)
  const type = item.string('type')
  return { bbox: item.bbox('bbox'), page_idx: item.number('page_idx'), ...readFlatContent(type, item) }
}

/**
 * Translates the flat list's names into the kinds that both lists share: `footer` becomes
 * `page_footer`. `satisfies` checks the values but keeps the exact keys, so a lookup with a
 * narrowed `type` compiles.
 */
const FLAT_META_KINDS = {
  header: 'page_header',
  page_number: 'page_number',
  page_footnote: 'page_footnote',
  footer: 'page_footer',
} satisfies Record<string, PageMetaKind>

/**
 * An unknown type throws, which rejects the whole list and not just the item.
 */
function readFlatContent(type: string, item: JsonFields): ItemContent {
  switch (type) {
    case 'text':
      return { type, text: item.string('text'), text_level: item.optionalNumber('text_level') }
    case 'discarded':
    case 'aside_text':
      return { type, text: item.string('text') }
    case 'header':
    case 'page_number':
    case 'page_footnote':
    case 'footer':
      // Four types end up as one, and only `meta_kind` still tells them apart.
      return { type: 'page_meta', meta_kind: FLAT_META_KINDS[type], text: item.string('text') }
    case 'list':
      return { type, list_items: item.strings('list_items'), sub_type: item.optionalString('sub_type') }
    case 'image':
      return {
        type,
        img_path: item.string('img_path'),
        image_caption: item.optionalStrings('image_caption'),
        image_footnote: item.optionalStrings('image_footnote'),
      }
    // Either field may be missing, but not both. The table below has no such condition.
    case 'equation':
      return { type, ...requireImagePathOrText(item) }
    case 'table':
      return {
        type,
        img_path: item.optionalString('img_path'),
        table_caption: item.optionalStrings('table_caption'),
        table_footnote: item.optionalStrings('table_footnote'),
        table_body: item.optionalString('table_body'),
      }
    case 'code':
      // `code_language` counts only when `guess_lang` is missing.
      return {
        type,
        code_caption: item.optionalStrings('code_caption'),
        code_body: item.string('code_body'),
        guess_lang: item.optionalString('guess_lang') ?? item.optionalString('code_language'),
      }
    default:
      throw item.unsupportedType()
  }
}

/**
 * Empty strings count as missing here, and a `text_format` alone is not enough.
 */
function requireImagePathOrText(item: JsonFields) {
  const fields = {
    img_path: item.optionalString('img_path'),
    text: item.optionalString('text'),
    text_format: item.optionalString('text_format'),
  }
  if (!fields.img_path && !fields.text) throw new Error(`${item.path}.equation 缺少 img_path 或 text`)
  return fields
}

/**
 * The page number is the index in the outer list, so a page without items must still be there as
 * an empty list, or later items would get the wrong page.
 */
function parseV2PageItem(value: unknown, pageIndex: number, position: number): ParseItem {
  const item = new JsonFields(value, `content_list_v2[${pageIndex}][${position}]`)
  const type = item.string('type')
  const bbox = item.bbox('bbox')
  const content = readV2Content(type, item.object('content'))
  // The error is made from the outer item because the type stands there. `readV2Content` sees only
  // the nested `content` and reports an unknown type as undefined.
  if (!content) throw item.unsupportedType()
  return { bbox, page_idx: pageIndex, ...content }
}

/**
 * Maps the per-page types to the same shapes that the flat list yields, so that later code need
 * not know which list was read.
 */
function readV2Content(type: string, content: JsonFields): ItemContent | undefined {
  const inline = (name: string) => flattenInlineContent(content, name)
  // Gives a list of at most one string: the pieces "Fig. 1 " and the formula "x" become `['Fig. 1
  // $x$']`. A missing or blank caption gives an empty list.
  const blockText = (name: string) => (content.isArray(name) ? [inline(name).trim()].filter(Boolean) : [])
  switch (type) {
    case 'title':
      // Titles and paragraphs share the type `text`. Only a title can carry a level.
      return { type: 'text', text: inline('title_content'), text_level: content.optionalNumber('level') }
    case 'paragraph':
      return { type: 'text', text: inline('paragraph_content') }
    case 'equation_interline':
      // The formula gets the delimiters of a display equation: `a+b` becomes `$$`, `a+b` and `$$`
      // on three lines. The text is thus not empty even without a picture, and no check like that
      // of the flat list is needed.
      return {
        type: 'equation',
        text: `$$\n${content.string('math_content')}\n$$`,
        text_format: content.optionalString('math_type') ?? 'latex',
        img_path: content.object('image_source').optionalString('path'),
      }
    case 'image':
      return {
        type,
        img_path: content.object('image_source').string('path'),
        image_caption: blockText('image_caption'),
        image_footnote: blockText('image_footnote'),
      }
    case 'table':
      return {
        type,
        img_path: content.object('image_source').optionalString('path'),
        table_caption: blockText('table_caption'),
        table_footnote: blockText('table_footnote'),
        table_body: content.optionalString('html'),
      }
    case 'list':
      return { type, list_items: flattenV2ListItems(content), sub_type: content.optionalString('list_type') }
    case 'code':
      return {
        type,
        code_caption: blockText('code_caption'),
        code_body: inline('code_content'),
        guess_lang: content.optionalString('code_language'),
      }
    case 'algorithm':
      // An algorithm is shown as code. It names no language of its own, so `text` is set.
      return {
        type: 'code',
        code_caption: blockText('algorithm_caption'),
        code_body: inline('algorithm_content'),
        guess_lang: 'text',
      }
    case 'page_aside_text':
      return { type: 'aside_text', text: inline('page_aside_text_content') }
    case 'page_header':
    case 'page_number':
    case 'page_footer':
      // The type is already the shared kind and also names the field: `page_footer` is read from
      // `page_footer_content`.
      return { type: 'page_meta', meta_kind: type, text: inline(`${type}_content`) }
    default:
      return undefined
  }
}

/**
 * Joins the pieces in order without a separator, so spaces must come from the pieces themselves. A
 * formula is put between single dollar signs, and a piece of another type throws.
 */
function flattenInlineContent(owner: JsonFields, name: string): string {
  const pieces = owner.mapObjects(name, (piece) => {
    const [type, content] = [piece.string('type'), piece.string('content')]
    if (type === 'text') return content
    if (type === 'equation_inline') return `$${content}$`
    throw piece.unsupportedType()
  })
  return pieces.join('')
}

/**
 * Blank entries are dropped: "a ", " " and "b" give `['a', 'b']`. An index in the result may
 * therefore differ from that in the source.
 */
function flattenV2ListItems(content: JsonFields): string[] {
  if (!content.isArray('list_items')) return []
  return content
    .mapObjects('list_items', (entry) => flattenInlineContent(entry, 'item_content').trim())
    .filter(Boolean)
}
