/*
 * Tests the pdf-translation engine from end to end, with a scripted function in the place of the
 * AI service. A test draws a small PDF or takes a sample, and `startEngine` loads the engine and
 * hands it `list` and `complete`. The engine sends its prompts to `complete`, which records them,
 * lets the test's translator answer and returns JSON. The engine then writes a translated and a
 * bilingual file, and poppler, qpdf, pdf-lib or pdf.js read these back to check words, places,
 * links and outlines. The second group counts requests to test retries, reuse of earlier answers,
 * refusals and cancelling.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { PDFArray, PDFDict, PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib'
import { describe, expect, test, vi } from 'vitest'
import type { PluginContext } from '../../base/plugin/context'
import type { AiServices, CompletionRequest } from '../../base/plugin/host-tools'
import { ownUserData } from '../../main/host/testing/own-user-data'
import { samplePath } from '../../tests/samples'
import { openPdf } from '../common/pages/pdf-file'
import {
  LINE_PITCH_PT,
  makePdf,
  makeScan,
  popplerPicture,
  popplerText,
  ruleAt,
  type TestPage,
  textAt,
} from '../common/pages/testing/make-pdf'
import { engineLoader, scratchFolder } from '../common/testing/load-engine'
import { chooseModel } from './services'

ownUserData()
const loadEngine = engineLoader('pdf-translation')
const fixture = (name: string) => join(import.meta.dirname, '../../tests/fixtures', name)
const paper = () => samplePath('r-cran-rcpp', 'Rcpp-introduction.pdf')
/**
 * Several tests hold two of these files at once, for example a page and its empty counterpart.
 * They share the name made.pdf, so `scratchFolder` has to give a new folder on each call, or the
 * second file would replace the first.
 */
const pdfOf = (...pages: (TestPage | string)[]) => makePdf(join(scratchFolder(), 'made.pdf'), pages)
/**
 * Drops white space and invisible format characters, such as soft hyphens and direction marks.
 * Comparisons then don't depend on where the engine breaks a line or which marks it adds for
 * hyphens and right-to-left text.
 */
const squeezed = (text: string) => text.replace(/[\s\p{Cf}]/gu, '')

type Paths = Record<'monoPath' | 'dualPath' | 'path', string>
/** Returns a text's translation, or nothing to leave it out. `request` counts from 1. */
type Translator = (text: string, request: number) => string | undefined

/**
 * Two pixel values count as different when they are more than this apart. Scans hold compressed
 * pictures, whose plain areas can vary a little from one file to the next.
 */
const JPEG_NOISE = 16
const CHINESE = '人们来这里读书，图书馆开门。'
/**
 * Answers any text with the same sentence but returns its formula marks, since a reply without
 * them would be asked for again. "The angle {v1} is small." becomes the sentence plus {v1}; two
 * marks are joined as {v1}和{v2}.
 */
const toChinese: Translator = (text) => CHINESE + (text.match(/\{v\d+\}/g) ?? []).join('和')

/**
 * Loads an engine whose only way to a model is `complete` below. `prompts` gets one entry for each
 * request, also for one that fails; `answered` gets the source texts, not the translations, that
 * received a non-empty reply. Both arrays live as long as the engine, so they add up over several
 * `translate` calls unless a test empties them.
 */
async function startEngine(translator = toChinese, context: Partial<PluginContext> = {}) {
  const prompts: string[] = []
  const answered: string[] = []
  async function complete({ messages }: CompletionRequest) {
    const prompt = messages[0]?.content ?? ''
    // `push` returns the new length, so the first request is number 1. The prompt is recorded
    // before the translator runs, which is why refused requests count too.
    const request = prompts.push(prompt)
    // The prompt has to end with the items as JSON on one line of their own. If it ends in
    // anything else, `JSON.parse` throws and the request fails.
    const items: { index: number; text: string }[] = JSON.parse(prompt.split('\n').at(-1) ?? '')
    // A translator that returns undefined leaves an item without `text`, because `JSON.stringify`
    // drops undefined values; the engine then sees the index alone. A translator that throws
    // rejects the whole request before anything is added to `answered`.
    const reply = items.map(({ index, text }) => ({ index, text: translator(text, request) }))
    answered.push(...items.filter((_, at) => reply[at]?.text).map(({ text }) => text))
    return JSON.stringify(reply)
  }
  const list = async () => [
    { id: 'speech', name: 'Speech', chatModels: [] },
    { id: 'mine', name: 'My service', chatModels: [{ id: 'model', name: 'Model' }] },
  ]
  // `context` is spread last, so a test can replace `aiServices` as a whole or add another entry,
  // such as `resolveLibrary`.
  const engine = await loadEngine({ aiServices: { list, complete } as AiServices, ...context })
  const translate = (filePath: string, options = {}) =>
    engine.call<Paths>('translate', { filePath, ...options })
  return { ...engine, prompts, answered, translate }
}

/** Returns the box, in points from the top left, within which two pages differ. */
function changedArea(before: string, after: string) {
  // Compares the first pages pixel by pixel, by index, so both must have the same size. An index
  // is row * width + column: on a page 612 wide, 122500 is row 200, column 100. `left` and `right`
  // are whole columns, while `top` and `bottom` keep the column as a fraction of a row, here
  // 200.16. Pages that don't differ give zero for all four.
  const [{ width, pixels }, other] = [popplerPicture(before, 1), popplerPicture(after, 1)]
  const changed = [...pixels.keys()].filter(
    (at) => Math.abs((pixels[at] ?? 0) - (other.pixels[at] ?? 0)) > JPEG_NOISE,
  )
  // The indexes already run from top to bottom, so the first and last give the rows, but the
  // columns need a sort of their own. The compare function matters, as a plain sort would put 100
  // before 98.
  const xs = changed.map((at) => at % width).sort((a, b) => a - b)
  return {
    left: xs[0] ?? 0,
    right: xs.at(-1) ?? 0,
    top: (changed[0] ?? 0) / width,
    bottom: (changed.at(-1) ?? 0) / width,
  }
}

/** Returns the top left corner of the first word that begins with `start`. */
function placeOf(path: string, start: string) {
  // With `-bbox`, poppler prints each word on a line of its own with xMin, yMin, xMax and yMax as
  // attributes. The `>` ties `start` to the beginning of the word, and the first two quoted
  // numbers are the corner. The search runs over all pages and takes the first hit.
  const word = popplerText(path, '-bbox')
    .split('\n')
    .find((line) => line.includes(`>${start}`))
  // A word that isn't found gives NaN, which fails a later comparison with a number instead of
  // passing as position 0.
  const [x = Number.NaN, y = Number.NaN] = word?.match(/[\d.]+(?=")/g)?.map(Number) ?? []
  return { x, y }
}

/**
 * Puts one link on the first page and overwrites the file. `Rect` is in PDF coordinates, left,
 * bottom, right, top, counted from the bottom of the page, unlike the places that `textAt` takes.
 * Annotations already on the page are replaced.
 */
async function addLink(path: string, Rect: number[]) {
  const document = await PDFDocument.load(readFileSync(path))
  const A = { S: 'URI', URI: PDFString.of('http://a.test/') }
  const link = document.context.obj({ Type: 'Annot', Subtype: 'Link', Rect, A })
  document.getPage(0).node.set(PDFName.of('Annots'), document.context.obj([link]))
  writeFileSync(path, await document.save())
}

/** Returns the top left corner of each link. */
async function linkPlaces(path: string) {
  // Turns the rectangles round to count from the top, for pages 792 points high, so that they can
  // be compared with `placeOf`. [100, 540, 220, 550] gives x 100 and y 792 - 540 - 10 = 242.
  const { node } = (await PDFDocument.load(readFileSync(path))).getPage(0)
  return (node.Annots()?.asArray() ?? []).map((entry) => {
    const area = node.context.lookup(entry, PDFDict).lookup(PDFName.of('Rect'), PDFArray).asRectangle()
    return { x: area.x, y: 792 - area.y - area.height }
  })
}

describe('writing', () => {
  test('a real paper loses its prose, keeps the rest, and gets a bilingual twin', async () => {
    const { translate, answered } = await startEngine()
    // The range mixes a full-width comma with a plain one, and both must separate. Pages 1, 2, 6
    // and 8 are the indexes 0, 1, 5 and 7 below.
    const { monoPath, dualPath, path } = await translate(paper(), { pageRange: '1-2，6,8' })
    expect(path).toBe(dualPath)
    for (const file of [monoPath, dualPath]) execFileSync('qpdf', ['--check', file])
    const pages = popplerText(monoPath).split('\f')
    const translated = squeezed([0, 1, 5, 7].map((index) => pages[index]).join(''))
    // `split` gives one piece more than there are matches, so this asks that about nine in ten of
    // the answered texts can be found on the pages as whole sentences.
    expect(translated.split(CHINESE).length).toBeGreaterThan(answered.length * 0.9)
    // Short texts are skipped, as their words may well occur elsewhere on the page. Of the longer
    // ones a stretch from the middle is looked for, without blanks, so line breaks can't hide it.
    for (const text of answered.filter(({ length }) => length > 60))
      expect(translated).not.toContain(squeezed(text).slice(10, 50))
    for (const kept of ['SEXPconvolve2(SEXPa,SEXPb)', 'MeanBootstrap', 'SoftwareforDataAnalysis'])
      expect(translated).toContain(kept)
    expect(answered.some((text) => text.includes('scope of this paper. However'))).toBe(true)

    const [source, dual] = [popplerText(paper()).split('\f'), popplerText(dualPath).split('\f')]
    expect(pages[4]).toBe(source[4])
    // Poppler ends each page with a form feed, so the last piece is empty and is cut off. The rest
    // must alternate: page 1, its translation, page 2, its translation, also for pages outside the
    // range, which then appear twice.
    expect(dual.slice(0, -1)).toEqual(source.slice(0, -1).flatMap((page, index) => [page, pages[index]]))
    const outlineOf = (file: string) =>
      JSON.parse(String(execFileSync('qpdf', ['--json', '--json-key=outlines', file]))).outlines
    const pagesOf = (file: string): number[] =>
      outlineOf(file).map((entry: { destpageposfrom1: number }) => entry.destpageposfrom1)
    expect(pagesOf(monoPath)).toEqual(pagesOf(paper()))
    // Each source page is followed by its twin, so page n moves to 2n - 1: an outline entry for
    // page 3 has to lead to page 5.
    expect(pagesOf(dualPath)).toEqual(pagesOf(paper()).map((page) => page * 2 - 1))
  })

  const sentence = [
    'The whales of the northern sea sing their songs',
    'through the winter and nobody knows why.',
  ]
  // The green box runs from x 90 to 320 and, counted from the top, from 792 - 620 = 172 to 792 -
  // 560 = 232. The text at 200 lies on it, and the line of code at 300 lies below it and has to
  // survive.
  const surroundings = `0.8 1 0.8 rg 90 560 230 60 re f 0 g ${textAt(100, 300, 'code()', 'Mono')}`

  // The form is drawn 50 points to the right and its text starts at 50, so all three cases show
  // the sentence at x 100. The last one leaves a doubled scale open at the end of the page:
  // whatever is appended without first closing it would come out twice as large and in the wrong
  // place.
  test.each<[string, TestPage]>([
    ['on a coloured background', { content: surroundings + textAt(100, 200, sentence) }],
    [
      'inside a form',
      { content: `${surroundings} q 1 0 0 1 50 0 cm /Form Do Q`, form: textAt(50, 200, sentence) },
    ],
    [
      'with a state that is never restored',
      { content: `${surroundings + textAt(100, 200, sentence)} q 2 0 0 2 0 0 cm` },
    ],
  ])('a translation ten times too long stays in its place %s, whole', async (_, page) => {
    // 47 characters times 18 make 846, against 88 in the source sentence. The text must shrink to
    // fit, since it may neither lose words nor leave the green box, whose lower edge is the 232
    // below.
    const long = 'Die Wale des Nordmeers singen öfter im Winter. '.repeat(18)
    const source = await pdfOf(page)
    const { monoPath } = await (await startEngine(() => long)).translate(source, { targetLang: 'de' })
    expect(squeezed(popplerText(monoPath))).toBe(`${squeezed(long)}code()`)
    const { left, right, top, bottom } = changedArea(source, monoPath)
    expect([left >= 98, right <= 300, top >= 190, bottom <= 232]).toEqual([true, true, true, true])
  })

  test.each<Record<string, number | number[]>>([{ Rotate: 90 }, { CropBox: [50, 300, 500, 700] }])(
    'the new text stands where the old did on a page with %o',
    async (entries) => {
      const source = await pdfOf({ content: textAt(100, 200, sentence), entries })
      const { monoPath } = await (await startEngine()).translate(source)
      const empty = await pdfOf({ content: '', entries })
      // Both files are compared with an empty page that has the same rotation or crop. The two
      // areas are thus measured on the page as it is shown, and can be compared without converting
      // coordinates.
      const [old, fresh] = [changedArea(empty, source), changedArea(empty, monoPath)]
      expect(Math.abs(fresh.top - old.top)).toBeLessThan(4)
      expect([fresh.left >= old.left - 3, fresh.right <= old.right + 3]).toEqual([true, true])
    },
  )

  test.each([
    ['ar', 'لا تفتح المكتبة الآن'],
    ['hi', 'पुस्तकालय में किताबें'],
    ['th', 'ห้องสมุดเปิดที่นี่'],
    ['vi', 'Thư viện mở cửa, office'],
    ['zh_cn', '人们用 Rcpp 和 C++ 写“门”——里面有 3 本书……图书馆在清晨开门，people 来这里 read 书。'],
  ])('text in %s is found by its characters', async (targetLang, translation) => {
    const { monoPath } = await (await startEngine(() => translation)).translate(
      await pdfOf(textAt(100, 200, sentence)),
      { targetLang },
    )
    expect(squeezed(popplerText(monoPath))).toBe(squeezed(translation))
  })

  test('Arabic begins at the right edge', async () => {
    const source = await pdfOf(textAt(100, 200, sentence))
    const { monoPath } = await (await startEngine(() => 'تفتح المكتبة')).translate(source, {
      targetLang: 'ar',
    })

    // The source sentence starts at x 100. Two short words set from the left would change pixels
    // near there; a left edge beyond 220 shows that they were set from the right.
    expect(changedArea(await pdfOf(''), monoPath).left).toBeGreaterThan(220)
  })

  // The bold S splits "1S" into two runs of different fonts. Arabic lines run from right to left,
  // so placing the runs one by one in that direction would give "S1"; the Latin letters have to be
  // ordered together across the change of font.
  test('Latin letters of different looks keep their order in Arabic', async () => {
    const content =
      'BT /Roman 10 Tf 72 692 Td (The library opens at the 1) Tj /Bold 10 Tf (S) Tj /Roman 10 Tf ( station every day.) Tj ET'
    const { translate, answered } = await startEngine(() => 'تفتح 1{s1}S{/s1} الآن')
    const { monoPath } = await translate(await pdfOf(content), { targetLang: 'ar' })
    expect(answered).toEqual(['The library opens at the 1{s1}S{/s1} station every day.'])
    expect(squeezed(popplerText(monoPath))).toContain('1S')
  })

  test('German works in an older version of Sivu, which has no library for hyphens', async () => {
    const packages = join(scratchFolder(), 'node_modules')
    mkdirSync(packages)
    // Just these packages are linked into the folder. `resolveLibrary` still returns a path for
    // other names, but nothing is there, so loading any further library fails and the engine has
    // to do without it.
    for (const name of ['pdfjs-host', '@napi-rs', '@cantoo'])
      symlinkSync(join(import.meta.dirname, '../../node_modules', name), join(packages, name))
    const context = { resolveLibrary: (name: string) => join(packages, name) }
    const { translate } = await startEngine(() => 'Die Bibliothek hat geöffnet.', context)
    const { monoPath } = await translate(await pdfOf(textAt(100, 200, sentence)), { targetLang: 'de' })
    expect(popplerText(monoPath)).toContain('Bibliothek')
  })

  test('a page that holds only a table with borders is translated, each cell within its own', async () => {
    const upright = (x: number, top: number, bottom: number) =>
      `${x} ${792 - bottom} 0.5 ${bottom - top} re f\n`
    // Three rows, at 100 to 116, 116 to 144 and 144 to 160. The inner upright at 172 stops at 144,
    // which leaves the last row as one cell across the full width.
    const borders = [
      ...[100, 116, 144, 160].map((y) => ruleAt(72, 372, y)),
      ...[72, 372].map((x) => upright(x, 100, 160)),
      upright(172, 100, 144),
    ].join('')
    // The first cell ends so near to the second one that its text looks like the start of a sentence.
    const texts = [
      ...[textAt(76, 112, 'What the whales sing'), textAt(175, 112, 'When', 'Bold')],
      ...[textAt(76, 128, ['Songs that nobody', 'understands yet']), textAt(175, 128, 'At night')],
      textAt(76, 156, 'All of them come back in the following winter'),
    ].join('')
    const long = 'Gesungen wird in jeder Nacht des Winters'
    const { translate, answered } = await startEngine((text) => (text === 'At night' ? long : 'Lied'))
    const { monoPath } = await translate(await pdfOf(borders + texts), { targetLang: 'de' })
    expect(answered).toEqual([
      ...['What the whales sing', 'When', 'Songs that nobody understands yet', 'At night'],
      'All of them come back in the following winter',
    ])
    const { left, right, top, bottom } = changedArea(await pdfOf(borders), monoPath)
    expect([left > 72, right < 372, top > 100, bottom < 160]).toEqual([true, true, true, true])
    // The long text belongs to the cell between x 172 and 372 in the row that ends at 144. Its
    // first word has to stand where "At night" did, and its last one above the rule below.
    expect(placeOf(monoPath, 'Gesungen')).toMatchObject({ x: expect.closeTo(175, 0) })
    expect(placeOf(monoPath, 'Winters').y).toBeLessThan(144)
  })

  // The reply writes the mark with full-width braces and blanks inside, and this still has to
  // count as {v1}. The letters a and b in the Symbol font read as α and β. The underline reaches x
  // 200, so a right edge below 150 shows that it went along with the old words.
  test('a formula goes as a mark and comes back in its own glyphs; an underline goes with its text', async () => {
    const line =
      'BT /Roman 10 Tf 100 592 Td (The angle ) Tj /Symbol 10 Tf (a + b) Tj /Roman 10 Tf ( is small.) Tj ET\n'
    const { translate, answered, prompts } = await startEngine(() => '｛ v1 ｝很小')
    const { monoPath } = await translate(await pdfOf(line + ruleAt(170, 200, 202)), {
      glossary: 'angle => 角',
    })
    expect(answered).toEqual(['The angle {v1} is small.'])
    expect(prompts[0]).toMatch(/into Simplified Chinese\.[\s\S]*- angle => 角/)
    expect(squeezed(popplerText(monoPath))).toBe('α+β很小')
    expect(changedArea(await pdfOf(''), monoPath).right).toBeLessThan(150)
  })

  // The reply names {v7}, which wasn't in the request. That costs one more request; when the
  // second reply is as wrong, the unknown mark is dropped and the formula is put behind the last
  // word, so it isn't lost.
  test('a formula whose mark the model loses again stands at the end of its paragraph', async () => {
    const line =
      'BT /Roman 10 Tf 72 692 Td (The angle ) Tj /Symbol 10 Tf (a + b) Tj /Roman 10 Tf ( is small.) Tj ET'
    const { translate, prompts } = await startEngine(() => 'Der Winkel {v7} ist klein.')
    const { monoPath } = await translate(await pdfOf(line), { targetLang: 'de' })
    expect(squeezed(popplerText(monoPath))).toBe('DerWinkelistklein.α+β')
    expect(prompts).toHaveLength(2)
  })

  test('text and formulas are read in their order, with blanks between them', async () => {
    const line = 'The whales of the northern sea sing their songs through the winter, and'
    const angles = `BT /Roman 10 Tf 72 692 Td (The angles ) Tj /Symbol 10 Tf (a) Tj /Roman 10 Tf ( and ) Tj
      /Symbol 10 Tf (b) Tj /Roman 10 Tf ( are small when whales sing their songs through the winter:) Tj ET\n`
    const source = await pdfOf(
      angles + textAt(200, 130, 'a + b = g', 'Symbol') + textAt(72, 160, [line, line]),
    )
    const { translate } = await startEngine((text) => text)
    const { monoPath } = await translate(source, { targetLang: 'de' })
    const pdfjsFolder = dirname(require.resolve('pdfjs-host/package.json'))
    const document = await openPdf({ path: monoPath, pdfjsFolder })
    const { items } = await (await document.getPage(1)).getTextContent()
    await document.loadingTask.destroy()
    // The items are joined with nothing between them and in the order in which the file holds
    // them, so each blank in the pattern has to be in the PDF itself. Items without `str` mark
    // structure and carry no text.
    const text = items.map((item) => ('str' in item ? item.str : '')).join('')
    expect(text).toMatch(/^The angles α and β are small when .* winter:α \+ β = γThe whales/)
  })

  test('a link moves to the words that translate its own, and goes when the service loses them', async () => {
    const content =
      'BT /Roman 10 Tf 72 692 Td (Read the ) Tj /Bold 10 Tf (site) Tj /Roman 10 Tf ( that tells more about it, today.) Tj ET'
    const source = await pdfOf(content)
    await addLink(source, [109, 690, 125, 700])
    // The two replies differ just in the marks around "Seite". With them the link must lie on that
    // word; without them there is no telling where it belongs, so it goes while the text stays the
    // same.
    for (const [translation, count] of [
      ['Wer heute mehr wissen will, liest diese {s1}Seite{/s1}.', 1],
      ['Wer heute mehr wissen will, liest diese Seite.', 0],
    ] as const) {
      const { translate } = await startEngine(() => translation)
      const { monoPath } = await translate(source, { targetLang: 'de' })
      const { x, y } = placeOf(monoPath, 'Seite')
      // `closeTo` allows half of ten to the power of minus the precision: 0 means less than 0.5
      // points, and -0.5 means about 1.58. The height gets more room, since the edge of a link and
      // the top of a word's box needn't agree exactly.
      const places = [{ x: expect.closeTo(x, 0), y: expect.closeTo(y, -0.5) }]
      expect(await linkPlaces(monoPath)).toEqual(places.slice(0, count))
      expect(squeezed(popplerText(monoPath))).toContain('liestdieseSeite.')
    }
  })

  test('links to two files beside the paper still lead to both, and a damaged one does no harm', async () => {
    const source = await pdfOf(
      'BT /Roman 10 Tf 72 692 Td (Read the first guide and the other guide today.) Tj ET',
    )
    const document = await PDFDocument.load(readFileSync(source))
    const link = (name: string, Rect: (number | null)[]) => {
      const A = { S: 'GoToR', F: PDFString.of(`${name}.pdf`), D: [0, 'Fit'] }
      return document.context.obj({ Type: 'Annot', Subtype: 'Link', Rect, A })
    }
    const links = ['first', 'other'].map((word) => {
      const { x } = placeOf(source, word)
      return link(word, [x, 690, x + 18, 700])
    })
    // The null in the rectangle gives this link no usable place. It has to stay in the file and
    // mustn't stop the other two from being moved.
    links.push(link('damaged', [null, 690, 90, 700]))
    document.getPage(0).node.set(PDFName.of('Annots'), document.context.obj(links))
    writeFileSync(source, await document.save())
    const { translate } = await startEngine(() => 'Lies {s1}eins{/s1} und {s2}zwei{/s2}.')
    const { monoPath } = await translate(source, { targetLang: 'de' })
    const { node } = (await PDFDocument.load(readFileSync(monoPath))).getPage(0)
    const targets = (node.Annots()?.asArray() ?? []).map((entry) =>
      String(node.context.lookup(entry, PDFDict).lookup(PDFName.of('A'), PDFDict).get(PDFName.of('F'))),
    )
    // Each target is still its own file, in PDF's notation with parentheses. The order counts too:
    // the damaged link was added last but comes first here, before the two that were moved.
    expect(targets).toEqual(['(damaged.pdf)', '(first.pdf)', '(other.pdf)'])
  })

  test('a displayed formula moves with the text around it, whole', async () => {
    const lines = Array(3).fill('The whales of the northern sea sing their songs through the winter, and')
    const formula = textAt(250, 250, 'a + b = g', 'Symbol') + textAt(400, 250, '(2)')
    const source = await pdfOf(textAt(100, 200, lines) + formula + textAt(100, 280, lines))
    // 16 times 27 characters make 432, about twice the 215 of the three source lines. The
    // paragraph above needs more lines, which pushes the formula down.
    const { translate } = await startEngine(() => 'Die Wale singen im Winter. '.repeat(16))
    const { monoPath } = await translate(source, { targetLang: 'de' })
    const [before, after] = [source, monoPath].map((path) => ['α', '(2)'].map((word) => placeOf(path, word)))
    const shift = (after?.[0]?.y ?? 0) - (before?.[0]?.y ?? 0)
    expect(shift).toBeGreaterThan(LINE_PITCH_PT)
    // The formula and its number "(2)" must have moved by the same `shift`, to within 0.05 points,
    // and not sideways at all. Otherwise they would no longer stand on one line.
    for (const [at, { x, y }] of before?.entries() ?? []) {
      expect(after?.[at]?.x).toBeCloseTo(x, 1)
      expect(after?.[at]?.y).toBeCloseTo(y + shift, 1)
    }
  })

  test('the link of an address on its own line moves with it', async () => {
    const lines = Array(3).fill('The whales of the northern sea sing their songs through the winter, and')
    const address = textAt(100, 250, 'http://a.test/whales', 'Mono')
    const source = await pdfOf(textAt(100, 200, lines) + address + textAt(100, 280, lines))
    await addLink(source, [100, 540, 220, 550])
    const { translate } = await startEngine(() => 'Die Wale singen im Winter. '.repeat(16))
    const { monoPath } = await translate(source, { targetLang: 'de' })
    const shift = placeOf(monoPath, 'http').y - placeOf(source, 'http').y
    expect(shift).toBeGreaterThan(LINE_PITCH_PT)
    expect(await linkPlaces(monoPath)).toEqual([
      { x: expect.closeTo(100, 0), y: expect.closeTo(placeOf(monoPath, 'http').y, -0.5) },
    ])
  })

  // The number starts at x 72 and its text at 92. The long translation above pushes the item over
  // the end of the page, and the distance of 20 must remain, which fails if the number stays
  // behind or is set into the text.
  test('an item that moves to the next page as a whole keeps its number beside its text', async () => {
    const line = 'The whales of the northern sea sing their songs through the winter, and'
    const source = await pdfOf(
      textAt(72, 600, [line, line, line, `${line} rest.`]) +
        textAt(72, 648, '(7)') +
        textAt(92, 648, ['Ships of the northern sea wait for the winter in their harbours, and', line]),
      textAt(92, 72, Array(6).fill(line)),
    )
    const { translate } = await startEngine((text) =>
      text.startsWith('Ships') ? `Schiffe ${text}` : 'Die Wale singen im Winter. '.repeat(16),
    )
    const { monoPath } = await translate(source, { targetLang: 'de' })
    expect(placeOf(monoPath, 'Schiffe').x - placeOf(monoPath, '(7)').x).toBeCloseTo(20, 0)
  })

  // Each letter of these words is half an em wide.
  const fullLine = Array(13).fill('hound').join(' ')
  // At 10 points a word of five letters is 25 wide and a blank 2.5, so the right edge is 72 + 325
  // + 30 = 427. The tests below also use 28.9 as the width of "pounds", whose s is narrower than
  // the other letters.
  const right = 72 + 13 * 25 + 12 * 2.5

  // In the first case twelve words, twelve blanks and "pounds" need 300 + 30 + 28.9 = 358.9 points
  // where 355 are free, so the line is squeezed to end at 427. In the last case the line starts 20
  // points from the left edge and ends 17.5 from the right one; that looks nearly centred, but the
  // indent of the paragraph above shows that it isn't.
  test.each<[string, string, string, number]>([
    [
      'a last line that is a little too long is narrowed',
      textAt(72, 200, Array(3).fill(fullLine)),
      `${Array(12).fill('hound').join(' ')} pounds`,
      right - 28.9,
    ],
    [
      'two lines that end at the right edge stay there',
      textAt(72, 300, Array(3).fill(fullLine)) +
        textAt(right - 80, 200, 'hound pound bound') +
        textAt(right - 15, 212, 'dog'),
      'pounds',
      right - 28.9,
    ],
    [
      'an indented line is not centred, even if it ends as far from the edge',
      textAt(92, 300, fullLine.slice(6)) +
        textAt(72, 312, [fullLine, fullLine]) +
        textAt(92, 200, `${fullLine.slice(12)} dog`),
      'pounds',
      92,
    ],
  ])('%s', async (_, content, translation, x) => {
    const { monoPath } = await (await startEngine(() => translation)).translate(await pdfOf(content), {
      targetLang: 'de',
    })
    expect(placeOf(monoPath, 'pounds').x).toBeCloseTo(x, 0)
  })

  // The column's middle is (72 + 427) / 2 = 249.5. Centred, "pounds" starts half its width before
  // that, at 235.05; at the left edge it starts at 72. Both source lines start at 72, so what
  // tells them apart is their length, 355 points against 205.
  test.each([
    ['a full line among centred ones is centred too', fullLine, (72 + right - 28.9) / 2],
    [
      'a short line below a centred one stays at its edge',
      'hound pound dog pound hound dog pound dog dog',
      72,
    ],
  ])('%s', async (_, line, x) => {
    const centered = textAt((72 + right) / 2 - 41, 200, 'hound pound bound.')
    const source = await pdfOf(
      centered + textAt(72, 212, line) + textAt(72, 300, [fullLine, fullLine, fullLine]),
    )
    const { translate } = await startEngine((text) => (text === line ? 'pounds' : 'dog'))
    const { monoPath } = await translate(source, { targetLang: 'de' })
    expect(placeOf(monoPath, 'pounds').x).toBeCloseTo(x, 0)
  })

  test('one line that sticks out of its column does not widen the text', async () => {
    // The third line is 27.5 points longer than the others. The column's width has to come from
    // the many lines that end at 427, so the new text may not go beyond that.
    const text = [fullLine, fullLine, `${fullLine} pound`, fullLine, fullLine]
    const source = await pdfOf(textAt(72, 200, text) + textAt(72, 300, Array(5).fill(fullLine)))
    const { translate } = await startEngine(() => 'hound '.repeat(70))
    const { monoPath } = await translate(source, { targetLang: 'de' })
    expect(changedArea(await pdfOf(''), monoPath).right).toBeLessThan(right + 1)
  })

  // The two columns are centred on x 200 and 400. On the right, name and institute start at 359.4
  // and 358.5, so close together that they could pass for lines with a common left edge. The
  // expected places are the centres less half the width of the new word.
  test('institutes stay centred under their authors, also one as wide as the name', async () => {
    const source = await pdfOf(
      textAt(171.5, 200, 'hound pound', 'Bold') +
        textAt(157.9, 212, 'Bound hound pound.') +
        textAt(359.4, 200, 'hound pound noun', 'Bold') +
        textAt(358.5, 212, 'Pound bound hound.') +
        textAt(72, 300, [fullLine, fullLine, fullLine]),
    )
    const institutes: Record<string, string> = {
      'Bound hound pound.': 'pounds',
      'Pound bound hound.': 'sounds',
    }
    const { translate } = await startEngine((line) => institutes[line] ?? 'dog')
    const { monoPath } = await translate(source, { targetLang: 'de' })
    expect(placeOf(monoPath, 'pounds').x).toBeCloseTo(200 - 14.45, 0)
    expect(placeOf(monoPath, 'sounds').x).toBeCloseTo(400 - 13.9, 0)
  })

  test('the longer translation of a centred title gets the free room beside it', async () => {
    const [center, author] = [306, 'pound']
    const title = textAt(center - 52.5, 200, 'hound pound bound dog', 'Roman', 11)
    const { translate } = await startEngine((line) =>
      line === author ? author : `${line} und ${line} zugleich`,
    )
    const { monoPath } = await translate(await pdfOf(title + textAt(center - 12.5, 230, author)), {
      targetLang: 'de',
    })
    // The title and its translation, more than twice as long, must share one height, so nothing
    // was wrapped to the old width. The middle of all that was drawn must still be 306.
    expect(placeOf(monoPath, 'zugleich').y).toBeCloseTo(placeOf(monoPath, 'hound').y)
    const { left, right } = changedArea(await pdfOf(''), monoPath)
    expect(Math.abs((left + right) / 2 - center)).toBeLessThan(1)
  })

  // "bound hound" is exactly as wide as "hound pound" above it, 52.5 points, so both start at the
  // same x although each is centred. That shared left end mustn't be taken for a left margin.
  test('a centred line stays so where another centred paragraph begins at its left end', async () => {
    const center = (72 + right) / 2
    const pair =
      textAt(center - 26.25, 200, 'hound pound') + textAt(center - 48.75, 212, 'hound pound bound dog')
    const text = textAt(72, 300, [fullLine, fullLine, fullLine])
    const { translate } = await startEngine((line) => (line === 'bound hound' ? 'pounds' : 'dog'))
    const source = await pdfOf(pair + textAt(center - 26.25, 240, 'bound hound') + text)
    const { monoPath } = await translate(source, { targetLang: 'de' })
    expect(placeOf(monoPath, 'pounds').x).toBeCloseTo(center - 14.45, 0)
  })

  test('a heading in line with centred names is centred there, and an item of two lines keeps its number', async () => {
    // The names are centred 20 points to the right of the column's middle. The heading has to
    // follow them and not the column, or "pounds" would land 20 points too far to the left.
    const center = (72 + right) / 2 + 20
    const names =
      textAt(center - 26.25, 200, 'hound pound') + textAt(center - 48.75, 212, 'hound pound bound dog')
    const item = textAt(80, 400, '(7)') + textAt(95, 400, ['hound pound hound bound', 'hound pound hound ho'])
    const text = textAt(72, 300, [fullLine, fullLine, fullLine])
    const { translate } = await startEngine((line) =>
      line === 'bound hound' ? 'pounds' : line.endsWith('ho') ? 'cats' : 'dog',
    )
    const source = await pdfOf(names + textAt(center - 26.25, 240, 'bound hound') + text + item)
    const { monoPath } = await translate(source, { targetLang: 'de' })
    expect(placeOf(monoPath, 'pounds').x).toBeCloseTo(center - 14.45, 0)
    expect(placeOf(monoPath, 'cats').x).toBeCloseTo(95, 0)
  })

  test('the number of a contents entry keeps its place, behind dots that begin where the new title ends', async () => {
    const { translate, answered } = await startEngine(() => 'Wale')
    const entry = textAt(100, 200, 'The whales of the north . . . . . . . . . . 12')
    const { monoPath } = await translate(await pdfOf(entry), { targetLang: 'de' })
    expect(answered).toEqual(['The whales of the north'])
    // This splits before each dot, so the second piece is a single dot and the first is what
    // stands before the dots.
    const [title, dots] = squeezed(popplerText(monoPath)).split(/(?=\.)/)
    expect([title, dots]).toEqual(['Wale', '.'])
    // Nothing beyond x 260 may change: the number and the dots next to it stay as they were. The
    // source has ten dots, so the fifteen or more asked for below show that the room left by the
    // shorter title was filled.
    expect(changedArea(await pdfOf(entry), monoPath).right).toBeLessThan(260)
    expect(popplerText(monoPath)).toMatch(/(\. ?){15,}12/)
  })

  test('no gap opens before bold words, although letters move closer to blanks', async () => {
    const start = 'Tom Verne, Ada Yates, Tim Vale, Amy Young and Ann Yorke' // Their first letters do.
    // The bold word's place depends on the width of all that stands before it on the line. If the
    // small shifts between letters and blanks were left out of that sum, a gap would open behind
    // the parenthesis and be read as a blank.
    const source = await pdfOf(
      `BT /Roman 10 Tf 72 692 Td (${start} \\() Tj /Bold 10 Tf (always) Tj /Roman 10 Tf (\\) write to each other.) Tj ET`,
    )
    const { translate } = await startEngine(() => `${start} ({s1}immer{/s1}) schreiben einander.`)
    const { monoPath } = await translate(source, { targetLang: 'de' })
    expect(popplerText(monoPath)).toContain('Yorke (immer) schreiben')
  })

  test('the wide blank behind a number, a label or a bold start stays', async () => {
    const text = 'Options change what the program prints.'
    const source = await pdfOf(
      textAt(72, 200, '1.2', 'Bold') + textAt(95.5, 200, text, 'Bold'),
      textAt(72, 200, 'Figure 1') + textAt(119.5, 200, text),
      textAt(72, 200, 'Results.', 'Bold') + textAt(119.5, 200, text),
    )
    const { translate } = await startEngine((sent) => sent.replace('change what the program', 'nobody ever'))
    const { monoPath } = await translate(source, { targetLang: 'de' })
    // Takes the left edge of "Options" on each page, cut to whole points. The translator leaves
    // that word at the start, so it marks where the text behind the number, label or bold start
    // begins.
    const placesOf = (path: string) => popplerText(path, '-bbox').match(/xMin="\d+(?=.*>Options)/g)
    expect(placesOf(monoPath)).toEqual(placesOf(source))
  })

  test('a sentence with a formula that has much room is one text', async () => {
    const { translate, answered } = await startEngine()
    const formula = textAt(170, 200, 'a + b = g', 'Symbol')
    const words = textAt(72, 200, 'The whales sing') + formula + textAt(245, 200, 'as the sum of their songs')
    await translate(await pdfOf(words))
    expect(answered).toEqual(['The whales sing {v1} as the sum of their songs'])
  })

  test.each(['de', 'ar'])('texts far apart on one line keep their places in %s', async (targetLang) => {
    const line = textAt(72, 600, 'Printed for the library') + textAt(480, 600, 'June 8, early.')
    const source = await pdfOf(line, line + textAt(72, 612, 'and for all of its readers'))
    const { translate, answered } = await startEngine((text) => text.replace(/\w+\.?$/, '2018'))
    const { monoPath } = await translate(source, { targetLang })
    // The first two texts stand on both pages but are listed once: a repeated text is sent a
    // single time and its translation used in both places.
    expect(answered).toEqual(['Printed for the library', 'June 8, early.', 'and for all of its readers'])
    const { left, right } = changedArea(await pdfOf(''), monoPath)
    expect([left < 100, right > 510]).toEqual([true, true])
  })

  test('the link of a contents entry leads from its title and from its page number', async () => {
    const source = await pdfOf(textAt(100, 200, 'The whales of the north . . . . . . . . . . 12'))
    await addLink(source, [100, 588, 320, 602])
    const { monoPath } = await (await startEngine(() => 'Wale')).translate(source, { targetLang: 'de' })
    const xs = (await linkPlaces(monoPath)).map(({ x }) => Math.round(x)).sort()
    // One link becomes two, at the title and at the page number, with no link over the dots
    // between them.
    expect(xs).toEqual([100, Math.round(placeOf(source, '12').x)])
  })

  test('a scan with an invisible layer is painted over', async () => {
    const printed = textAt(100, 200, sentence)
    const scan = await makeScan(join(scratchFolder(), 'scan.pdf'), await pdfOf(printed), printed)
    const { monoPath } = await (await startEngine(() => '鲸')).translate(scan)
    expect(squeezed(popplerText(monoPath))).toBe('鲸')
    const blank = await makeScan(join(scratchFolder(), 'blank.pdf'), await pdfOf(''))
    // The old printed words reach far beyond x 115, while the one new character needs about 10
    // points from x 100. Anything left of the picture's text would show up as a difference from
    // the blank scan.
    expect(changedArea(blank, monoPath).right).toBeLessThan(115)
  })

  test.each(['cairo.pdf', 'pdfkit.pdf'])('translates %s', async (name) => {
    const { translate, answered } = await startEngine()
    const text = squeezed(popplerText((await translate(fixture(`pdf-makers/${name}`))).monoPath))
    expect(text).toContain(CHINESE)
    for (const source of answered.filter(({ length }) => length > 20))
      expect(text).not.toContain(squeezed(source))
  })
})

describe('asking', () => {
  const twoParagraphs = () =>
    pdfOf(textAt(100, 200, 'The whale sings.') + textAt(100, 300, 'The ship sails.'))
  // Builds an error with the status of a service's answer and a `retryAfter` of zero seconds, so
  // that it asks for no wait before the next try.
  const refusal = (status: number) =>
    Object.assign(new Error(`refused with ${status}`), { status, retryAfter: '0' })

  test('after a failure the next run asks only for the rest, and after a success for all', async () => {
    // The count runs on through all three runs, so a single request fails. The answers given
    // before it must be kept for the second run, although no file was written.
    const { translate, answered } = await startEngine((text, request) => {
      if (request === 3) throw refusal(500)
      return toChinese(text, request)
    })
    const outputPath = scratchFolder()
    await expect(translate(paper(), { outputPath })).rejects.toThrow('refused with 500')
    expect([answered.length > 0, readdirSync(outputPath)]).toEqual([true, []])
    await translate(paper(), { outputPath, forceRetranslate: true })
    const total = answered.length
    // No text was answered twice over the first two runs, even with `forceRetranslate`. The third
    // run follows a success, so it asks for the same number of texts again.
    expect(new Set(answered).size).toBe(total)
    await translate(paper(), { outputPath })
    expect(answered).toHaveLength(total * 2)
  })

  test('pages stay as they were translated when others follow, unless the document has changed there', async () => {
    const texts = ['The whale sings.', 'The ship sails.', 'The cat sleeps.', 'The owl flies.']
    const source = join(scratchFolder(), 'story.pdf')
    const write = (pages: string[]) =>
      makePdf(
        source,
        pages.map((text) => textAt(100, 200, text)),
      )
    let run = 0
    // The reply is the second word and the number of the run, so each page shows when it was
    // translated: "The ship sails." in run 3 gives "ship3".
    const { translate, answered } = await startEngine((text) => `${text.split(' ')[1]}${run}`)
    const outputPath = scratchFolder()
    // `answered` is emptied in place, because the engine's `complete` holds the same array. The
    // result refers to that array too, so it must be checked before the next call.
    const pagesAfter = async (pageRange: string) => {
      run++
      answered.length = 0
      const { monoPath, dualPath, ...result } = await translate(source, { outputPath, pageRange })
      const pagesOf = (path: string) => popplerText(path).split('\f').slice(0, -1).map(squeezed)
      const mono = pagesOf(monoPath)
      expect(pagesOf(dualPath).filter((_, at) => at % 2)).toEqual(mono)
      return { mono, answered, pageRanges: (result as { pageRanges?: unknown }).pageRanges }
    }
    await write(texts)
    const last = 'Theowlflies.'
    expect(await pagesAfter('1-2')).toMatchObject({ mono: ['whale1', 'ship1', 'Thecatsleeps.', last] })
    expect(await pagesAfter('3')).toEqual({
      mono: ['whale1', 'ship1', 'cat2', last],
      answered: [texts[2]],
      pageRanges: [[1, 3]],
    })
    expect((await pagesAfter('2')).mono).toEqual(['whale1', 'ship3', 'cat2', last])

    // Page 1 now has another text, so its old translation is dropped and the new source text
    // shows, though just page 4 was asked for. Pages 2 and 3 haven't changed and keep theirs,
    // which makes the translated range 2 to 4.
    await write(['A new start, which nobody has paid for.', ...texts.slice(1)])
    expect(await pagesAfter('4')).toEqual({
      mono: ['Anewstart,whichnobodyhaspaidfor.', 'ship3', 'cat2', 'owl4'],
      answered: [texts[3]],
      pageRanges: [[2, 4]],
    })

    // Runs 5, 6 and 7. Pages 1 and 2 have the same text and both get "dog5", then page 1 alone is
    // redone as "dog6". Run 7 has to tell the two apart by page and not by text, or one of them
    // would take the other's translation.
    await write(['The dog barks.', 'The dog barks.', 'The fox runs.'])
    await pagesAfter('1-2')
    await pagesAfter('1')
    expect((await pagesAfter('3')).mono, 'a repeated text keeps the translation of each page').toEqual([
      'dog6',
      'dog5',
      'fox7',
    ])
  })

  // The number is the count of requests that must be made, and the message is there if the run has
  // to fail. Both paragraphs go in one request, so 2 means one repeat. A missing item ends the run
  // after that repeat, wrong marks don't. A 429 gets up to three repeats, a 401 none.
  test.each<[string, Translator, number, string?]>([
    [
      'an item is missing once',
      (text, request) => (text.includes('ship') && request === 1 ? undefined : '好'),
      2,
    ],
    ['an item is always missing', (text) => (text.includes('ship') ? undefined : '好'), 2, 'left out'],
    ['the marks are wrong', () => '好{v1}', 2],
    ['three 429s pass', (_, request) => (request > 3 ? '好' : fail(refusal(429))), 4],
    ['429s go on', () => fail(refusal(429)), 4, 'refused with 429'],
    ['the key is refused', () => fail(refusal(401)), 1, 'refused with 401'],
  ])('when %s', async (_, translator, requests, message) => {
    const { translate, prompts } = await startEngine(translator)
    const result = translate(await twoParagraphs())
    await (message ? expect(result).rejects.toThrow(message) : result)
    expect(prompts).toHaveLength(requests)
  })

  test.each([
    [fixture('scan.pdf'), {}, 'PDF to Markdown'],
    [fixture('locked.pdf'), {}, 'locked with a password'],
    [fixture('paper.pdf'), { pageRange: '99' }, 'names no page'],
    [fixture('paper.pdf'), { provider: 'google' }, 'needs an AI service'],
    [fixture('paper.pdf'), { outputPath: fixture('paper.pdf') }, 'would replace the original'],
  ])('%s with %o fails before anything is asked', async (path, options, message) => {
    const { translate, prompts } = await startEngine()
    await expect(translate(path, options)).rejects.toThrow(message)
    expect(prompts).toEqual([])
  })

  test('the agent names the bilingual file itself', async () => {
    const outputPath = join(scratchFolder(), 'out.pdf')
    // A path ending in .pdf names the bilingual file, and the translated one goes beside it with
    // "-mono" before the ending.
    expect(await (await startEngine()).translate(await twoParagraphs(), { outputPath })).toMatchObject({
      path: outputPath,
    })
    expect(readdirSync(join(outputPath, '..'))).toEqual(['out-mono.pdf', 'out.pdf'])
  })

  test('a cancel ends the process and leaves no file', async () => {
    const [engine, outputPath] = [await startEngine(), scratchFolder()]
    // Past ten per cent the work is well under way. The cancel finds the run by "job", the same
    // value that is passed as `signalId`.
    const onProgress = ({ percentage }: { percentage: number }) =>
      percentage > 10 && engine.call('cancelRequest', 'job')
    await expect(engine.translate(paper(), { outputPath, signalId: 'job', onProgress })).rejects.toThrow(
      'Cancelled',
    )
    // Signal 0 ends nothing; it throws once no process with this number exists. The process may
    // outlive the rejected call for a moment, hence the wait.
    await vi.waitFor(() => expect(() => process.kill(engine.processIds[0] as number, 0)).toThrow())
    expect(readdirSync(outputPath)).toEqual([])
  })

  // A restored service isn't picked by itself, even when it offers the model that was asked for.
  // Naming it as `provider` counts as the choice.
  test('a service from a backup gets no document until it is chosen', async () => {
    const chatModels = [{ id: 'model', name: 'Model' }]
    const list = async () => [{ id: 'theirs', name: 'Theirs', chatModels, isRestored: true }]
    const context = { aiServices: { list } } as unknown as PluginContext
    await expect(chooseModel(context, { model: 'model' })).rejects.toThrow('needs an AI service')
    expect(await chooseModel(context, { provider: 'theirs' })).toMatchObject({ serviceId: 'theirs' })
  })

  test('the panel gets the services that can chat, and no others', async () => {
    expect(await (await startEngine()).call('getServiceConfig')).toEqual({
      serviceList: [{ name: 'My service', provider: 'mine', models: ['model'] }],
      serviceEnabledMap: { google: false, bing: false },
    })
  })
})

/**
 * Lets a translator throw inside a conditional expression, where a `throw` statement can't stand.
 * The return type `never` keeps the other branch's type as it is.
 */
function fail(error: Error): never {
  throw error
}
