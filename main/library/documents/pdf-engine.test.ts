/*
 * Runs the PDF engine on files and compares the page counts or text that it returns. One group of
 * cases interrupts a job by time, memory or abort, and expects the same engine to finish the next
 * job. The others read ready fixtures, or PDFs that the helpers build just before, where a trait
 * of the fonts decides the outcome. The fake clock and the spies on shared objects are undone
 * after each test.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { decodePDFRawStream, PDFDict, PDFDocument, PDFName, PDFRawStream } from '@cantoo/pdf-lib'
import { afterEach, expect, test, vi } from 'vitest'
import { BITMAP_TEXT } from '../../../tests/bitmap-text'
import { PRINTED_TEXT } from '../../../tests/printed-text'
import { samplePath } from '../../../tests/samples'
import { Thread } from '../disk/thread'
import { temporaryLibrary } from '../testing/fixtures'
import { ENDLESS_TABLE_PDF, makePdf } from '../testing/pdf-fixture'
import { PdfEngine } from './pdf-engine'

const place = temporaryLibrary()
const TIMEOUT_MS = 600_000

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// The first value is both the title and a part of the expected error message. The limits report
// what was "too much", while an abort rejects with the signal's own reason.
test.each([
  ['takes too much time', () => vi.advanceTimersByTime(TIMEOUT_MS)],
  ['takes too much memory', () => vi.spyOn(process.memoryUsage, 'rss').mockReturnValueOnce(Infinity)],
  ['aborted', (job: AbortController) => job.abort()],
])('a job that fails with "%s" makes way for the next one', async (message, exceed) => {
  // `setInterval` stays real, so the engine's memory check still runs and meets the mocked value.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const [endless, good] = [join(place.sources, 'endless.pdf'), join(place.sources, 'good.pdf')]
  writeFileSync(endless, ENDLESS_TABLE_PDF)
  makePdf(good, { pages: ['', ''] })
  const engine = new PdfEngine({ timeoutMs: TIMEOUT_MS, memoryBytes: 2 ** 31 })
  const ask = vi.spyOn(Thread.prototype, 'ask')
  const job = new AbortController()

  const stuck = engine.read(endless, { withText: false, signal: job.signal })
  // Once the thread has been asked, the deadline, the abort listener and the memory limit are in
  // place. An `Infinity` mocked earlier would become part of the limit, which nothing could then
  // exceed.
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())
  const waiting = engine.read(good, { withText: false })
  exceed(job)
  await expect(stuck).rejects.toThrow(message)
  expect(await waiting).toMatchObject({ pagesCount: 2 })
})

test('a page that a browser has printed is read as it stands there, in every script', async () => {
  const engine = new PdfEngine({ timeoutMs: TIMEOUT_MS, memoryBytes: 2 ** 31 })
  const { pages } = await engine.read('tests/fixtures/printed.pdf', { withText: true })
  expect(pages).toEqual([PRINTED_TEXT.trimEnd()])
})

test.each([
  ['bitmap fonts, which only have numbers', 'bitmap-fonts', BITMAP_TEXT],
  ['fonts for formulas, which have unusual names', 'symbol-fonts', 'If ϵ ≲ ⌊δ⌋ and δ ≠ 0, then δ ≫ ϵ.'],
])('letters and signs of %s, are read', async (_, name, text) => {
  const engine = new PdfEngine({ timeoutMs: TIMEOUT_MS, memoryBytes: 2 ** 31 })
  const { pages } = await engine.read(`tests/fixtures/${name}.pdf`, { withText: true })
  expect(pages).toEqual([text])
})

test('small gaps between the letters of a bitmap font that is measured in pixels are no blanks', async () => {
  const path = join(place.sources, 'pixels.pdf')
  // The numbers are thousandths of a text unit: at font size 1, -2500 is a gap of 2.5 and -30000
  // one of 30, beside glyphs 50 wide. Measured by the font size alone, even 2.5 would look like a
  // blank.
  writeFileSync(path, await withPixelFont('[(b) -2500 (o) -2500 (x) -30000 (x)] TJ'))
  const engine = new PdfEngine({ timeoutMs: TIMEOUT_MS, memoryBytes: 2 ** 31 })
  expect((await engine.read(path, { withText: true })).pages).toEqual(['box x'])
})

/** Returns a page that shows text at font size 1, with glyphs that are 50 pixels wide. */
async function withPixelFont(text: string): Promise<Uint8Array> {
  const pdf = await PDFDocument.create()
  const { context } = pdf
  const glyph = context.register(context.stream('50 0 0 0 46 40 d1 0 0 46 40 re f'))
  // The identity matrix makes a glyph unit as large as a text unit. Codes 98 to 120 need 23
  // widths.
  const Pixels = context.obj({
    Type: 'Font',
    Subtype: 'Type3',
    FontBBox: [0, 0, 50, 50],
    FontMatrix: [1, 0, 0, 1, 0, 0],
    FirstChar: 98,
    LastChar: 120,
    Widths: Array(23).fill(50),
    Encoding: { Differences: [98, 'b', 111, 'o', 120, 'x'] },
    CharProcs: { b: glyph, o: glyph, x: glyph },
  })
  const { node } = pdf.addPage()
  node.set(PDFName.of('Resources'), context.obj({ Font: { Pixels } }))
  node.set(
    PDFName.of('Contents'),
    context.register(context.stream(`BT /Pixels 1 Tf 0.12 0 0 0.12 72 700 Tm ${text} ET`)),
  )
  return pdf.save()
}

test('letters that the table of a font leaves out are read by their names in the font', async () => {
  const path = join(place.sources, 'ligatures.pdf')
  writeFileSync(path, await withoutListedLigatures(samplePath('r-doc-pdf', 'R-intro.pdf'), 8))
  const { pages } = await new PdfEngine({ timeoutMs: TIMEOUT_MS, memoryBytes: 2 ** 31 }).read(path, {
    withText: true,
  })
  const text = JSON.stringify(pages)
  expect(text).toContain('first')
  // Without its "fi", "first" would end up as "rst" after a blank or an unreadable sign.
  expect(text).not.toMatch(/[^\w]rst\b/)
})

/**
 * Returns one page of a PDF, whose fonts list all letters except "ff", "fi", "fl" and the like. Many programs write
 * such fonts.
 */
async function withoutListedLigatures(path: string, pageIndex: number): Promise<Uint8Array> {
  const pdf = await PDFDocument.create()
  const [page] = await pdf.copyPages(await PDFDocument.load(readFileSync(path)), [pageIndex])
  if (page) pdf.addPage(page)
  for (const [, font] of pdf.context.enumerateIndirectObjects()) {
    const table = font instanceof PDFDict && font.lookup(PDFName.of('ToUnicode'))
    if (!(font instanceof PDFDict) || !(table instanceof PDFRawStream)) continue
    const lines = Buffer.from(decodePDFRawStream(table).decode()).toString('latin1')
    // Drops lines such as `<02> <00660069>`, where 0066 is "f" and 0069 is "i". The four further
    // digits are required, so the entry of a single "f" stays.
    const fewer = lines.replace(/^<\w+> <0066\w{4,}>\n/gm, '')
    font.set(PDFName.of('ToUnicode'), pdf.context.register(pdf.context.stream(fewer)))
  }
  return pdf.save()
}
