/*
 * Runs a generated PDF through the real page analysis and checks which symbols become markers of
 * their blocks and which stay in the text.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { analyzePages } from '../common/pages/analyze'
import { openPdf } from '../common/pages/pdf-file'
import { makePdf, textAt } from '../common/pages/testing/make-pdf'
import { textOfSpans } from '../common/pages/text/spans'
import { separateSymbols } from './symbol-lists'

const folder = mkdtempSync(join(tmpdir(), 'sivu-symbols-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('symbols stay beside their meanings, while words are translated with them', async () => {
  const prose = 'All of the symbols that follow are used by the sailors of the northern sea, who sing.'
  // Four symbols stand beside five lines of meanings, so "police" has no symbol and must join
  // "harbour". The letter "a" in the Symbol font is read as α.
  const content = [
    textAt(72, 150, [prose, prose, prose]),
    textAt(72, 200, 'a', 'Symbol') + textAt(72, 212, ['kr', 'Buoy', 'HPC']),
    textAt(120, 200, [
      'speed of the whales',
      'length of their songs',
      'sign on the water',
      'harbour',
      'police',
    ]),
  ]
  const path = await makePdf(join(folder, 'symbols.pdf'), [content.join('')])
  const document = await openPdf({ path, pdfjsFolder: dirname(require.resolve('pdfjs-host/package.json')) })
  const found: string[][] = []
  // The first block is the prose, which has no symbol to separate.
  for await (const page of analyzePages(document, [0]))
    for (const { marker, spans } of separateSymbols(page).blocks.slice(1))
      found.push([marker.map(({ text }) => text).join(''), textOfSpans(spans)])
  await document.loadingTask.destroy()
  // "Buoy" has two letters followed by a lowercase one, so it counts as a word and stays in the
  // text with an empty marker. "kr" is too short for that and "HPC" has no lowercase letter, so
  // both become markers.
  expect(found).toEqual([
    ['α', 'speed of the whales'],
    ['kr', 'length of their songs'],
    ['', 'Buoy sign on the water'],
    ['HPC', 'harbour police'],
  ])
})
