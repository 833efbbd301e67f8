/*
 * Checks translateOutline on a small outline built in memory, with a nested entry, a loop and
 * titles that differ only in punctuation. The entries are linked by hand, translated in place and
 * then read back from the same dictionaries.
 */
import { type PDFDict, PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import type { Paragraph } from './model'
import { translateOutline } from './outline'

const paragraph = (text: string, isHeading: boolean) =>
  ({ spans: [{ text, style: 'plain' }], formulas: new Map(), look: { isHeading } }) as unknown as Paragraph

test('the outline has the titles of the translated headings, with its own numbers', async () => {
  const document = await PDFDocument.create()
  const { context, catalog } = document
  const entries = ['1 Introduction', 'Methods', '3 Results', 'Not translated', 'Model C++'].map((title) =>
    context.obj({ Title: PDFString.of(title) }),
  )
  // Links between entries are references, so each entry is registered first. "Methods" becomes the
  // child of the first entry, and the others follow it as siblings.
  const [first, child, ...others] = entries.map((entry) => context.register(entry))
  entries[0]?.set(PDFName.of('First'), child as never)
  entries[0]?.set(PDFName.of('Next'), others[0] as never)
  entries[2]?.set(PDFName.of('Next'), others[1] as never)
  entries[3]?.set(PDFName.of('Next'), others[2] as never)
  entries[4]?.set(PDFName.of('Next'), first as never) // A damaged outline that has no end.
  catalog.set(PDFName.of('Outlines'), context.obj({ First: first }))
  // The order matters: the plain text "Methods" comes first, yet the heading "2 Methods" must win,
  // and "Model C" must not take the place of "Model C++", though both reduce to "modelc" without
  // punctuation.
  const translations: [string, boolean, string][] = [
    ['Methods', false, 'Die Verfahren'],
    ['1. Introduction', true, '1. Einleitung'],
    ['2 Methods', true, '2 Methoden'],
    ['Results', true, 'Ergebnisse'],
    ['Model C', true, 'Modell C'],
    ['Model C++', true, 'Modell C++'],
  ]
  translateOutline(
    document,
    translations.map(([source, isHeading]) => paragraph(source, isHeading)),
    translations.map(([, , translation]) => translation),
  )
  const titles = entries.map((entry) => (entry as PDFDict).lookup(PDFName.of('Title')) as PDFString)
  expect(titles.map((title) => title.decodeText())).toEqual([
    '1 Einleitung',
    'Methoden',
    '3 Ergebnisse',
    'Not translated',
    'Modell C++',
  ])
})
