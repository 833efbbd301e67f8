// Chooses the texts of a converted document to translate, and stores their translations so that they are found again.
import { z } from 'zod/mini'
import { isRecord } from '../../../../base/values'
import { mendMarkdown } from './mend-markdown'
import { captionsOf, type PanelItem, type ParseItem, type TranslationFields } from './parse-item'

/** Translations by the position of their item in the document. */
export type ItemTranslations = Map<number, TranslationFields>

/** One text of a request. */
export interface ParseTranslationUnit {
  item: ParseItem
  /** The position of the item in the document. */
  sourceIndex: number
  text: string
  captionIndex?: number
  footnoteIndex?: number
}

export interface ParseItemTranslation extends TranslationFields {
  uuid: string
  /** The position that the item had when it was translated. */
  index: number
  type: string
  /** Finds the item again after another conversion has changed the positions. */
  sourceHash: string
}

const DISPLAY_FORMULA = /^\$\$[\s\S]*\$\$$/
const UNTRANSLATABLE = [
  DISPLAY_FORMULA,
  /^[\d\s.\-+*/=()[\]]*$/,
  /^[A-Z\s]{1,5}$/,
  /^\$[^$]*\$$/,
  /^https?:\/\//,
  /^[\w.@-]+\.(?:com|org|edu|net)/,
]
const MIN_CAPTION_CHARS = 4

export const collectTranslationUnits = (items: ParseItem[]): ParseTranslationUnit[] =>
  items.flatMap((item, sourceIndex): ParseTranslationUnit[] => {
    const unitOf = (text: string) => ({ item, sourceIndex, text: normalizeTextForTranslation(text) })
    if (item.type === 'text')
      return UNTRANSLATABLE.some((pattern) => pattern.test(item.text.trim())) ? [] : [unitOf(item.text)]
    const { captions = [], footnotes = [] } = captionsOf(item) ?? {}
    return [
      ...captions.map((text, captionIndex) => ({ ...unitOf(text), captionIndex })),
      ...footnotes.map((text, footnoteIndex) => ({ ...unitOf(text), footnoteIndex })),
    ].filter(
      ({ text }) =>
        text.length >= MIN_CAPTION_CHARS && (item.type === 'table' || !DISPLAY_FORMULA.test(text)),
    )
  })

/** Replaces the entry of the unit's item; the entry before it is not changed. */
export function applyUnitTranslation(
  unit: ParseTranslationUnit,
  translations: ItemTranslations,
  translation: string,
) {
  const { item, sourceIndex, captionIndex, footnoteIndex } = unit
  const text = mendMarkdown(translation, unit.text)
  const fields = { ...translations.get(sourceIndex) }
  const texts = captionsOf(item, fields)
  const kind = item.type === 'image' ? 'Image' : 'Table'
  if (!texts) fields.translatedText = text
  else {
    if (captionIndex !== undefined)
      fields[`translated${kind}Caption`] = texts.captions.with(captionIndex, text)
    if (footnoteIndex !== undefined)
      fields[`translated${kind}Footnote`] = texts.footnotes.with(footnoteIndex, text)
    fields[item.type === 'image' ? 'image_translation_dirty' : 'table_translation_dirty'] = true
  }
  translations.set(sourceIndex, fields)
}

/**
 * Returns the records to store in place of the `earlier` ones. Records of texts that the document lacks at the moment are
 * kept: it may have been converted only in part, and the next conversion brings the texts back.
 */
export function toStoredRecords(
  items: PanelItem[],
  translations: ItemTranslations,
  earlier?: unknown,
): unknown[] {
  const hashes = new Set(items.map(hashSource))
  const isAbsent = (record: unknown) =>
    isRecord(record) && typeof record.sourceHash === 'string' && !hashes.has(record.sourceHash)
  const records = items.flatMap((item, index): ParseItemTranslation[] => {
    const fields = translations.get(index)
    return fields
      ? [{ uuid: item.uuid, index, type: item.type, sourceHash: hashSource(item), ...fields }]
      : []
  })
  return [...(Array.isArray(earlier) ? earlier.filter(isAbsent) : []), ...records]
}

/** A field of another type counts as missing. */
const lenient = <T extends z.ZodMiniType>(schema: T) => z.catch(z.optional(schema), undefined)
const storedRecord = z.object({
  index: lenient(z.int()),
  sourceHash: lenient(z.string()),
  translatedText: lenient(z.string()),
  translatedImageCaption: lenient(z.array(z.string())),
  translatedImageFootnote: lenient(z.array(z.string())),
  translatedTableCaption: lenient(z.array(z.string())),
  translatedTableFootnote: lenient(z.array(z.string())),
  image_translation_dirty: lenient(z.literal(true)),
  table_translation_dirty: lenient(z.literal(true)),
})
const storedRecords = z.catch(z.array(lenient(storedRecord)), [])

/** Gives each item the stored record that was made from its text. Records without a hash go by their position. */
export function matchStoredRecords(items: ParseItem[], stored: unknown): ItemTranslations {
  const records = storedRecords.parse(stored).filter((record) => record !== undefined)
  const byIndex = new Map(records.map((record) => [record.index, record]))
  const byHash = new Map(records.map((record) => [record.sourceHash, record]))
  const translations: ItemTranslations = new Map()
  for (const [position, item] of items.entries()) {
    const hash = hashSource(item)
    const inPlace = byIndex.get(position)
    const record = inPlace && (inPlace.sourceHash ?? hash) === hash ? inPlace : byHash.get(hash)
    if (!record) continue
    const { index: _index, sourceHash: _sourceHash, ...fields } = record
    translations.set(position, fields)
  }
  return translations
}

/** Single spaces are not matched: replacing every one in a book by the same character would block the window. */
const normalizeTextForTranslation = (text: string) => text.replace(/\s{2,}|[^\S ]/g, ' ').trim()

/** FNV-1a with two primes: 32 bits alone would now and then confuse two paragraphs of a long book. */
function hashSource(item: ParseItem): string {
  const source = ('text' in item ? item.text : JSON.stringify(captionsOf(item))) ?? ''
  let first = 0x811c9dc5 | 0
  let second = first
  for (let index = 0; index < source.length; index++) {
    const code = source.charCodeAt(index)
    first = Math.imul(first ^ code, 0x01000193)
    second = Math.imul(second ^ code, 0x5bd1e995)
  }
  return [item.type, ...[first, second].map((part) => (part >>> 0).toString(36))].join('-')
}
