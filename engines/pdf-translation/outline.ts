// Gives the entries of the document's outline the titles that the translated headings have.
import { PDFDict, type PDFDocument, PDFHexString, PDFName, PDFString } from '@cantoo/pdf-lib'
import { partition } from 'es-toolkit'
import { SECTION_NUMBER } from '../common/pages/layout/patterns'
import { textOfSpans } from '../common/pages/text/spans'
import type { Paragraph } from './model'
import { readSections } from './phrases'

/** Longer texts are no headings. */
const MAX_TITLE_CHARS = 300
const [OUTLINES, FIRST, NEXT, TITLE] = ['Outlines', 'First', 'Next', 'Title'].map((name) =>
  PDFName.of(name),
) as [PDFName, PDFName, PDFName, PDFName]

/** Titles that no translated text repeats stay as they are. `translations` has one text for each paragraph. */
export function translateOutline(
  { catalog }: PDFDocument,
  paragraphs: readonly Paragraph[],
  translations: readonly string[],
) {
  const outline = catalog.lookup(OUTLINES)
  const entries = new Set(outline instanceof PDFDict ? [outline] : [])
  // Entries that are added while the loop runs are visited too, each once.
  for (const entry of entries)
    for (const key of [FIRST, NEXT]) {
      const next = entry.lookup(key)
      if (next instanceof PDFDict) entries.add(next)
    }
  if (!entries.size) return
  const titles = findTitles(paragraphs, translations)
  for (const entry of entries) {
    const title = entry.lookup(TITLE)
    if (!(title instanceof PDFString || title instanceof PDFHexString)) continue
    const { number, words } = divide(title.decodeText())
    const translated = titles.get(exactKeyOf(words)) ?? titles.get(keyOf(words))
    if (translated) entry.set(TITLE, PDFHexString.fromText(number + translated))
  }
}

/** Returns the translated titles without their numbers, since headings have some that the outline leaves out. */
function findTitles(paragraphs: readonly Paragraph[], translations: readonly string[]): Map<string, string> {
  const texts = paragraphs.map((paragraph, at) => ({ paragraph, translation: translations[at] ?? '' }))
  const short = texts.filter(
    ({ paragraph, translation }) => !paragraph.formulas.size && translation.length < MAX_TITLE_CHARS,
  )
  // A table of contents has the titles of headings that were not recognised.
  const [headings, others] = partition(short, ({ paragraph }) => paragraph.look.isHeading)
  const found = [...headings, ...others].map(({ paragraph, translation }) => {
    const { number, words } = divide(textOfSpans(paragraph.spans))
    const translated = textOfSpans(readSections(paragraph, translation)).trim()
    const hasNumber = number && translated.startsWith(number.trim())
    return { words, title: hasNumber ? translated.slice(number.trim().length).trim() : translated }
  })
  const titles = new Map<string, string>()
  for (const makeKey of [exactKeyOf, keyOf])
    for (const { words, title } of found) {
      const key = makeKey(words)
      if (key && !titles.has(key)) titles.set(key, title)
    }
  return titles
}

function divide(title: string): { number: string; words: string } {
  const number = SECTION_NUMBER.exec(title)?.[0] ?? ''
  return { number, words: title.slice(number.length) }
}

/** Tells "C" from "C++", and "Version 1.2" from "Version 12". */
const exactKeyOf = (words: string) => words.normalize('NFKC').toLowerCase().replace(/\s+/g, '')

/** Outlines often have other quotes and dashes than the headings. */
const keyOf = (words: string) => exactKeyOf(words).replace(/[^\p{L}\p{N}]+/gu, '')
