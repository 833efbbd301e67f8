// The texts to translate. Those of pages that an earlier run has translated keep their translations.
import { partition, sumBy } from 'es-toolkit'
import type { Flow, Paragraph } from './model'
import { markedTextOf } from './phrases'

export interface SourceText {
  text: string
  /** Set if the text stays as an earlier run has translated it. */
  translation?: string
}

interface TextsRequest {
  paragraphs: readonly Paragraph[]
  flows: readonly Flow[]
  /** The pages that are translated now. They get new translations. */
  chosen: ReadonlySet<number>
  /** What an earlier run has translated: its pages, and their texts with the translations in the order of the document. */
  earlier: { pages: ReadonlySet<number>; texts: readonly [text: string, translation: string][] }
}

/**
 * Returns the text of each paragraph. `outdated` are the pages that are not chosen and consist mostly of texts without an
 * earlier translation, because the document has changed since.
 */
export function collectTexts({ paragraphs, flows, chosen, earlier }: TextsRequest) {
  const pagesOf = new Map<Paragraph, number[]>()
  for (const { pageIndex, parts } of flows)
    for (const { paragraph } of parts) pagesOf.set(paragraph, [...(pagesOf.get(paragraph) ?? []), pageIndex])
  const keptByPage = new Map<number, SourceText[]>()
  const takeTranslation = takeInOrder(earlier.texts)
  const sources = paragraphs.map((paragraph): SourceText => {
    const text = markedTextOf(paragraph)
    const pages = pagesOf.get(paragraph) ?? []
    const isNew = pages.some((page) => chosen.has(page) && !earlier.pages.has(page))
    const translation = isNew ? undefined : takeTranslation(text)
    if (pages.some((page) => chosen.has(page))) return { text }
    const source = { text, translation }
    for (const page of pages) keptByPage.set(page, [...(keptByPage.get(page) ?? []), source])
    return source
  })
  const outdated = [...keptByPage].flatMap(([page, texts]) => (isMostlyNew(texts) ? page : []))
  return { sources, outdated }
}

/**
 * Returns a function that returns the translation of a text. It must be called in the order of the document, since a
 * repeated text may have another translation each time.
 */
function takeInOrder(texts: TextsRequest['earlier']['texts']): (text: string) => string | undefined {
  const translations = new Map<string, string[]>()
  for (const [text, translation] of texts)
    translations.set(text, [...(translations.get(text) ?? []), translation])
  return (text) => {
    const [translation, ...later] = translations.get(text) ?? []
    if (later.length) translations.set(text, later)
    return translation
  }
}

function isMostlyNew(texts: readonly SourceText[]): boolean {
  const [known, unknown] = partition(texts, ({ translation }) => translation !== undefined)
  const lengthOf = (some: SourceText[]) => sumBy(some, ({ text }) => text.length)
  return lengthOf(unknown) > lengthOf(known)
}
