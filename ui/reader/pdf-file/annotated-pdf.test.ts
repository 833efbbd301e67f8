// @vitest-environment node
import { readdirSync, readFileSync } from 'node:fs'
import { PDFArray, PDFDict, PDFDocument, PDFHexString, PDFName, PDFString } from '@cantoo/pdf-lib'
import { getDocument, VerbosityLevel } from 'pdfjs-host/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import type { AnnotationRecord } from '../../../base/pdf/types'
import { annotation } from '../core/testing'
import { writeAnnotatedPdf } from './annotated-pdf'

const geometry = readFileSync('tests/fixtures/geometry.pdf')

/**
 * The given fields come last and replace whole properties, so a position passed here must bring
 * its own page index. Without fields, each mark has the id A and the same place on the first page.
 */
const mark = (fields: object): AnnotationRecord => ({
  ...annotation('A', {
    color: '#ffd400',
    text: 'marked',
    authorName: 'Ann',
    dateModified: '2024-05-01T10:00:00.000Z',
  }),
  position: { pageIndex: 0, rects: [[100, 100, 200, 112]] },
  ...fields,
})

const write = (pdf: Uint8Array, annotations: AnnotationRecord[], looks = new Map()) =>
  writeAnnotatedPdf({ pdf, annotations, looks, permissions: null })

/** Returns the annotations of all pages and the metadata as plain values. */
async function readBack(bytes: Uint8Array) {
  // By default the library writes its own producer and dates into Info while loading, which would
  // spoil the comparison of the keys.
  const pdf = await PDFDocument.load(bytes, { updateMetadata: false })
  const info = pdf.context.lookup(pdf.context.trailerInfo.Info, PDFDict)
  const metadata = JSON.parse((info.lookup(PDFName.of('SivuAnnotations')) as PDFHexString).decodeText())
  const pages = pdf.getPages().map(({ node }) =>
    Array.from({ length: node.Annots()?.size() ?? 0 }, (_, index) => {
      const annotation = node.Annots()?.lookup(index, PDFDict) as PDFDict
      // The lookup follows references, so a value stored as an object of its own compares like one
      // written in place.
      return Object.fromEntries(
        annotation.keys().map((key) => [key.decodeText(), plain(annotation.lookup(key))]),
      )
    }),
  )
  return { pages, metadata, info: [...info.keys()].map(String) }
}

/**
 * Names get a slash to tell them from strings: a subtype reads '/Highlight', an author 'Ann'. For
 * dictionaries only their presence is compared, and whatever remains is read as a number.
 */
function plain(value: unknown): unknown {
  if (value instanceof PDFArray) return value.asArray().map(plain)
  if (value instanceof PDFString || value instanceof PDFHexString) return value.decodeText()
  if (value instanceof PDFName) return `/${value.decodeText()}`
  return value instanceof PDFDict ? 'dictionary' : Number(String(value))
}

test('other programs find each annotation on its page, this one finds all that it knew', async () => {
  // A continues on the next page, the id of B contains a parenthesis, which delimits strings in
  // PDF, D has a path with a lone number, E belongs to another program, and F asks for page index
  // 99.
  const annotations = [
    mark({
      comments: [
        { text: ' first ', dateCreated: '2024-05-02T01:00:00Z' },
        { text: '第二 🎉', authorName: 'Bob' },
      ],
      position: {
        pageIndex: 0,
        rects: [[100, 30, 200, 42]],
        nextPageRects: [[100, 700, 150, 712]],
      },
    }),
    mark({ id: 'B(', type: 'note', comment: 'corner', position: { pageIndex: 0, rects: [[0, 0, 4, 4]] } }),
    mark({
      id: 'C',
      type: 'text',
      text: 'שלום',
      position: { pageIndex: 0, rects: [[50, 50, 90, 70]], rotation: 90 },
    }),
    mark({ id: 'D', type: 'ink', position: { pageIndex: 0, width: 4, paths: [[10, 10, 20, 30], [5]] } }),
    mark({ id: 'E', isExternal: true, readOnly: true }),
    mark({ id: 'F', position: { pageIndex: 99, rects: [[1, 1, 2, 2]] } }),
  ]
  const { pages, metadata } = await readBack(await write(geometry, annotations))
  // All six records are in the metadata, even E and F, which get no mark on the first page. The
  // round trip through JSON drops undefined fields, as the export does.
  expect(metadata).toMatchObject({
    source: 'sivu',
    version: 1,
    annotations: JSON.parse(JSON.stringify(annotations)),
  })
  const [highlight, note, text, ink, ...others] = pages[0] ?? []
  expect(others).toEqual([])
  // The comments take the place of the marked text, trimmed, and the first one borrows the author
  // of the mark. The colour is lightened towards white: green is 212 / 255 = 0.831, and 0.4 *
  // 0.831 + 0.6 = 0.9325.
  expect(highlight).toMatchObject({
    Type: '/Annot',
    Subtype: '/Highlight',
    F: 4,
    NM: 'SivuAnnotation:A:0',
    T: 'Ann',
    Rect: [100, 30, 200, 42],
    QuadPoints: [100, 42, 200, 42, 100, 30, 200, 30],
    AP: 'dictionary',
    C: [1, expect.closeTo(0.9325, 4), 0.6],
    M: '2024-05-01T10:00:00.000Z',
    Contents: 'Ann / 2024-05-02: first\n\nBob: 第二 🎉',
  })
  // The 4 by 4 box grows to 10 by 10 from its lower left corner.
  expect(note).toMatchObject({ Subtype: '/Text', Rect: [0, 0, 10, 10], NM: 'SivuAnnotation:B(:0' })
  // The box of 40 by 20 turns by 90 degrees around its centre (70, 60), so it covers 20 by 40.
  expect(text).toMatchObject({ Subtype: '/FreeText', Rect: [60, 40, 80, 80], Contents: 'שלום' })
  expect(text?.DA).toBe('/Helv 14 Tf 1.000 0.831 0.000 rg')
  // The points span 10 to 20 and 10 to 30, and the width of 4 is added on each side. The path [5]
  // has no complete point and is left out.
  expect(ink).toMatchObject({ Rect: [6, 6, 24, 34], InkList: [[10, 10, 20, 30]], Border: [0, 0, 4] })
  // The number at the end of the name is the page index, which keeps the two parts of A apart.
  expect(pages[1]).toMatchObject([{ NM: 'SivuAnnotation:A:1', Rect: [100, 700, 150, 712] }])
})

test.each(readdirSync('tests/fixtures/pdf-makers'))(
  'a second export of %s takes the place of the first and leaves everything else',
  async (name) => {
    const pdf = readFileSync(`tests/fixtures/pdf-makers/${name}`)
    const before = await PDFDocument.load(pdf, { updateMetadata: false })
    const foreign = before.getPages().map(({ node }) => node.Annots()?.size() ?? 0)
    const first = await write(pdf, [mark({}), mark({ id: 'B' })])
    // The first export only appends, so the original must be an exact prefix of it.
    expect(pdf.equals(first.subarray(0, pdf.length))).toBe(true) // This includes its signatures.
    // Finding its own marks makes the export rewrite the file: A is replaced, and B goes because
    // it is no longer in the list.
    const second = await write(first, [mark({ color: '#228B22' })])
    const third = await write(second, [mark({ color: '#228B22' })])
    expect(third.length - second.length).toBeLessThan(50) // In bytes. Nothing of the earlier export is left.
    const { pages, info } = await readBack(second)
    expect(pages.map((annotations) => annotations.length)).toEqual(
      foreign.map((count, page) => count + (page ? 0 : 1)),
    )
    // A document may lack an Info dictionary. The export then creates one, with the metadata as
    // its only key.
    const infoBefore = before.context.lookup(before.context.trailerInfo.Info)
    const keys = infoBefore instanceof PDFDict ? infoBefore.keys().map(String) : []
    expect(info).toEqual([...keys, '/SivuAnnotations'])
  },
)

test('a damaged document is mended on the way', async () => {
  // Latin-1 maps each byte to one character and back, so nothing but the offset changes.
  const damaged = Buffer.from(
    geometry.toString('latin1').replace(/startxref\s+\d+/, 'startxref 99'),
    'latin1',
  )
  const exported = Buffer.from(await write(damaged, [mark({})])).toString('latin1')
  // The last offset must lead to a table of objects or to an object that holds one.
  const [, place] = /startxref\s+(\d+)\s+%%EOF\s*$/.exec(exported) ?? []
  expect(exported.slice(Number(place))).toMatch(/^(xref|\d+ 0 obj)/)
  expect(exported).not.toContain('startxref 99')
})

test('marks of an older export, which have no names, are known by their looks', async () => {
  const exported = await PDFDocument.load(await write(geometry, [mark({}), mark({ id: 'B', text: 'other' })]))
  const marks = exported.getPage(0).node.Annots() as PDFArray
  // The metadata stays, so the marks are not released as foreign. Only the look of A is expected
  // in the next export, so B remains because its text differs.
  for (const index of [0, 1]) marks.lookup(index, PDFDict).delete(PDFName.of('NM'))
  const { pages } = await readBack(await write(await exported.save(), [mark({ id: 'A' })]))
  expect(pages[0]?.map(({ NM, Contents }) => [NM, Contents])).toEqual([
    [undefined, 'other'],
    ['SivuAnnotation:A:0', 'marked'],
  ])
})

test('replies of another program stay with their mark, or stand alone when it is deleted', async () => {
  const reviewed = await PDFDocument.load(await write(geometry, [mark({}), mark({ id: 'B' })]))
  const marks = reviewed.getPage(0).node.Annots() as PDFArray
  // The loop runs over a copy of the array, so the entries pushed here are not visited. The page
  // ends up with A, B, then a reply and a pop-up for each.
  for (const parent of marks.asArray()) {
    const reply = {
      Type: 'Annot',
      Subtype: 'Text',
      Rect: [1, 2, 3, 4],
      IRT: parent,
      NM: PDFString.of('reply'),
    }
    marks.push(reviewed.context.register(reviewed.context.obj(reply)))
    marks.push(reviewed.context.register(reviewed.context.obj({ Subtype: 'Popup', Parent: parent })))
  }
  const bytes = await write(await reviewed.save(), [mark({ text: 'newer' })])
  const { pages } = await readBack(bytes)
  // The reply and pop-up of A stay, B loses its pop-up but not its reply, and the new A comes
  // last.
  expect(pages[0]).toMatchObject([
    { NM: 'reply' },
    { Subtype: '/Popup' },
    { NM: 'reply' },
    { Contents: 'newer' },
  ])
  const exported = (await PDFDocument.load(bytes)).getPage(0).node.Annots() as PDFArray
  // The new A has the reference of the old one, so the reply still points to it. The reply to B
  // has lost its link.
  const parents = [0, 2].map((index) => exported.lookup(index, PDFDict).get(PDFName.of('IRT')))
  expect(parents).toEqual([exported.get(3), undefined])
})

test('marks whose metadata another program has removed stay in the page', async () => {
  const stripped = await PDFDocument.load(await write(geometry, [mark({ text: 'foreign by now' })]))
  stripped.context.lookup(stripped.context.trailerInfo.Info, PDFDict).delete(PDFName.of('SivuAnnotations'))
  // The id must differ from A here, because a name whose id is still in the list is kept and its
  // mark replaced.
  const { pages } = await readBack(await write(await stripped.save(), [mark({ id: 'B' })]))
  expect(pages[0]).toMatchObject([{ Contents: 'foreign by now' }, { NM: 'SivuAnnotation:B:0' }])
  expect(pages[0]?.[0]).not.toHaveProperty('NM')
})

test('the copy of a protected document allows no more than the document', async () => {
  // These are the bits of the PDF permission flags, in the form in which pdf.js reports them.
  const PRINT = 4
  const ANNOTATE = 32
  const source = await PDFDocument.load(geometry)
  source.setTitle('Grüße')
  source.encrypt({
    userPassword: '',
    ownerPassword: 'owner',
    permissions: { printing: true, annotating: true },
  })
  const permissions = new Set([PRINT, ANNOTATE])
  const pdf = await source.save()
  const bytes = await writeAnnotatedPdf({ pdf, annotations: [mark({})], looks: new Map(), permissions })
  // A second library reads the copy, so the test does not depend on the one that wrote it.
  const reading = getDocument({ data: bytes, verbosity: VerbosityLevel.ERRORS })
  const copy = await reading.promise
  expect(new Set(await copy.getPermissions())).toEqual(permissions)
  expect((await copy.getMetadata()).info).toMatchObject({ Title: 'Grüße', Custom: {} })
  const [found] = await (await copy.getPage(1)).getAnnotations()
  expect(found).toMatchObject({ subtype: 'Highlight', contentsObj: { str: 'marked' } })
  await reading.destroy()
})

test('a thousand marks in a long book take seconds, not minutes', async () => {
  const start = process.cpuUsage() // A busy machine lets the test wait.
  const book = await PDFDocument.create()
  for (let page = 0; page < 500; page++) book.addPage()
  // The shift puts two marks on each page: M0 and M1 on the first, M998 and M999 on the last.
  const marks = Array.from({ length: 1000 }, (_, index) =>
    mark({ id: `M${index}`, position: { pageIndex: index >> 1, rects: [[100, 100, 200, 112]] } }),
  )
  const once = await write(await book.save(), marks)
  // Leaving out M0 makes the export remove all earlier marks and leaves the first page with one.
  const twice = await PDFDocument.load(await write(once, marks.slice(1)))
  const counts = twice.getPages().map(({ node }) => node.Annots()?.size())
  expect(counts).toEqual([1, ...Array(499).fill(2)])
  // The usage is in microseconds, so the limit is 30 seconds of processor time.
  expect(process.cpuUsage(start).user).toBeLessThan(30e6)
})
