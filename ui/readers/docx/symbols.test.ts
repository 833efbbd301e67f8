// @vitest-environment jsdom
import { md5 } from 'js-md5'
import { expect, test } from 'vitest'
import { extractDocParagraphs } from './doc-paragraphs'
import { replaceSymbols } from './symbols'

test('arrows and hyphens become signs that every font has, and stored translations are still found', () => {
  // Two symbols share one character but differ in font. Only the Wingdings span matches the
  // selector, so the other keeps its character.
  const symbol = (font: string) => `<span style="font-family: ${font}">\uf0e0</span>`
  document.body.innerHTML = `<div class="docx"><p>A ${symbol('Wingdings')} B<wbr>${symbol('Other')}</p></div>`
  replaceSymbols(document)
  // The id hashes the text with the arrow read back from data-source and the hyphen counted as
  // nothing, so an id computed before the replacement still fits.
  expect(extractDocParagraphs(document.body)).toMatchObject([
    { text: 'A → B‑\uf0e0', id: md5('A \uf0e0 B\uf0e0') },
  ])
})
