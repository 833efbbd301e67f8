// Small PDFs for tests, and what Poppler sees in a PDF.
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { PDFDocument, PDFHexString, PDFName, type PDFRef } from '@cantoo/pdf-lib'

/** Kana shows Latin letters that stand for Japanese ones in the text layer. Other codes are a tab and Word's bullet. */
const FONTS = {
  Roman: 'Times-Roman',
  Bold: 'Times-Bold',
  Mono: 'Courier',
  Caps: 'Times-SmallCaps',
  Symbol: 'Symbol',
  Kana: 'Times-Roman',
  Corners: 'LCIRCLE10',
  Icons: 'FontAwesome',
  Rubicon: 'RubiconSans',
  Awesome: 'AwesomeSerif',
}
const KANA_MAP = `begincmap 1 begincodespacerange <00> <ff> endcodespacerange
1 beginbfrange <61> <7a> <304b> endbfrange 3 beginbfchar <01> <0009> <02> <0002> <a7> <f0a7> endbfchar endcmap`
export const LINE_PITCH_PT = 12

export interface TestPage {
  content: string
  /** What "/Form Do" draws. */
  form?: string
  /** How the form claims to be compressed. */
  formFilter?: string
  /** Further entries of the page, like `Rotate`. */
  entries?: Record<string, number | number[]>
}

/** An entry is below the nearest one before it that has a smaller depth. */
export interface OutlineEntry {
  title: string
  depth: number
  /** The index of the page to which it leads. */
  page?: number
}

/** Returns operators that draw lines of text. `y` is the first baseline, from the top of a page of 612 × 792 points. */
export function textAt(
  x: number,
  y: number,
  lines: string | string[],
  font: keyof typeof FONTS = 'Roman',
  size = 10,
) {
  const shows = [lines].flat().map((line) => `(${line.replace(/[()\\]/g, '\\$&')}) Tj T*`)
  return `BT /${font} ${size} Tf ${LINE_PITCH_PT} TL ${x} ${792 - y} Td ${shows.join(' ')} ET\n`
}

export const ruleAt = (left: number, right: number, y: number) =>
  `${left} ${792 - y} ${right - left} 0.5 re f\n`

export async function makePdf(
  path: string,
  pages: (TestPage | string)[],
  outline: OutlineEntry[] = [],
): Promise<string> {
  const document = await PDFDocument.create()
  const { context } = document
  const Font = context.obj({})
  for (const [name, BaseFont] of Object.entries(FONTS)) {
    const ToUnicode = name === 'Kana' ? context.register(context.stream(KANA_MAP)) : undefined
    // Programs that give a tab a code draw it as a box. Here it is an "H", and so is a sign with an unknown code.
    const Encoding = name === 'Kana' ? { Differences: [1, 'H', 'H'] } : undefined
    const font = context.obj({ Type: 'Font', Subtype: 'Type1', BaseFont, ToUnicode, Encoding })
    Font.set(PDFName.of(name), context.register(font))
  }
  for (const page of pages) {
    const {
      content,
      form = '',
      formFilter,
      entries,
    }: TestPage = typeof page === 'string' ? { content: page } : page
    const Form = context.register(
      context.stream(form, {
        Subtype: 'Form',
        BBox: [0, 0, 612, 792],
        Resources: { Font },
        Filter: formFilter,
      }),
    )
    const all = {
      ...entries,
      Resources: { Font, XObject: { Form } },
      Contents: context.register(context.stream(content)),
    }
    const { node } = document.addPage([612, 792])
    for (const [key, value] of context.obj(all).entries()) node.set(key, value)
  }
  if (outline.length) addOutline(document, outline)
  writeFileSync(path, await document.save())
  return path
}

function addOutline(document: PDFDocument, entries: OutlineEntry[]) {
  const { context, catalog } = document
  const references = entries.map(() => context.nextRef())
  for (const [at, { title, depth, page }] of entries.entries()) {
    const after = entries.findIndex((other, index) => index > at && other.depth <= depth)
    const entry = context.obj({ Title: PDFHexString.fromText(title) })
    if (page !== undefined) entry.set(PDFName.of('Dest'), context.obj([document.getPage(page).ref, 'Fit']))
    if ((entries[at + 1]?.depth ?? 0) > depth) entry.set(PDFName.of('First'), references[at + 1] as PDFRef)
    if (entries[after]?.depth === depth) entry.set(PDFName.of('Next'), references[after] as PDFRef)
    context.assign(references[at] as PDFRef, entry)
  }
  catalog.set(PDFName.of('Outlines'), context.obj({ First: references[0] as PDFRef }))
}

/** The first page of `source` as a picture of 150 dpi. `hiddenText` is drawn invisibly over it, as scanners do. */
export async function makeScan(path: string, source: string, hiddenText = ''): Promise<string> {
  const picture = execFileSync('pdftoppm', ['-r', '150', '-l', '1', '-jpeg', source], { maxBuffer: 1e8 })
  const document = await PDFDocument.load(readFileSync(await makePdf(path, [`3 Tr ${hiddenText}`])))
  const page = document.getPage(0)
  page.drawImage(await document.embedJpg(new Uint8Array(picture)), page.getSize())
  writeFileSync(path, await document.save())
  return path
}

export const popplerText = (path: string, ...options: string[]) =>
  execFileSync('pdftotext', [...options, path, '-'], { encoding: 'utf8', maxBuffer: 1e8 })

/** One grey value for each point of the crop box. */
export function popplerPicture(path: string, page: number) {
  const file = execFileSync('pdftoppm', [
    '-gray',
    '-cropbox',
    '-r',
    '72',
    '-f',
    `${page}`,
    '-l',
    `${page}`,
    path,
  ])
  const [header = '', width] = /^P5\s(\d+) \d+\s255\s/.exec(file.toString('latin1', 0, 30)) ?? []
  return { width: Number(width), pixels: file.subarray(header.length) }
}
