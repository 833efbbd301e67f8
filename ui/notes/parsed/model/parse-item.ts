// The blocks of a PDF that was converted to Markdown, whichever content list they were read from.
import { generatepid } from '../../../common/ids'

/** x0, y0, x1, y1 */
export type BBox = [number, number, number, number]
export type PageMetaKind = 'page_header' | 'page_number' | 'page_footer' | 'page_footnote'

/** The fields keep the names that converters write. */
export type ItemContent =
  | { type: 'text'; text: string; text_level?: number }
  | { type: 'discarded' | 'aside_text'; text: string }
  | { type: 'page_meta'; meta_kind: PageMetaKind; text: string }
  | { type: 'list'; list_items: string[]; sub_type?: string }
  | { type: 'image'; img_path: string; image_caption: string[]; image_footnote: string[] }
  | { type: 'equation'; text?: string; text_format?: string; img_path?: string }
  | {
      type: 'table'
      img_path?: string
      table_caption: string[]
      table_footnote: string[]
      table_body?: string
    }
  | { type: 'code'; code_caption: string[]; code_body: string; guess_lang?: string }

export type ParseItem = ItemContent & { bbox: BBox; page_idx: number }

/** `index` counts the items of a page. `uuid` is new at every load. */
export type PanelItem = ParseItem & { index: number; uuid: string }

export interface TranslationFields {
  translatedText?: string
  translatedImageCaption?: string[]
  translatedImageFootnote?: string[]
  translatedTableCaption?: string[]
  translatedTableFootnote?: string[]
  image_translation_dirty?: true
  table_translation_dirty?: true
}

export function getRenderableParseItems(items: ParseItem[]): (ParseItem & { index: number })[] {
  const shown = items.filter(({ type }) => type !== 'discarded')
  let index = 0
  return shown.map((item, position) => {
    index = item.page_idx === shown[position - 1]?.page_idx ? index + 1 : 0
    return { ...item, index }
  })
}

export const createParsePanelItem = (item: ParseItem & { index: number }): PanelItem => ({
  ...item,
  uuid: generatepid(),
})

export const isPageNumber = (item: ItemContent) =>
  item.type === 'page_meta' && item.meta_kind === 'page_number'

export const hasParseItemTranslation = (fields: TranslationFields | undefined): boolean =>
  Boolean(
    fields?.image_translation_dirty || fields?.table_translation_dirty || fields?.translatedText?.trim(),
  )

export interface Captions {
  captions: string[]
  footnotes: string[]
}

/** Returns the captions of a picture or table, translated as far as `fields` has them. Other items have none. */
export function captionsOf(item: ItemContent, fields: TranslationFields = {}): Captions | undefined {
  if (item.type === 'image') {
    return {
      captions: fields.translatedImageCaption ?? item.image_caption,
      footnotes: fields.translatedImageFootnote ?? item.image_footnote,
    }
  }
  if (item.type !== 'table') return undefined
  return {
    captions: fields.translatedTableCaption ?? item.table_caption,
    footnotes: fields.translatedTableFootnote ?? item.table_footnote,
  }
}
