/*
 * Runs whole conversions through a started engine and compares the files that it writes with the
 * expected text, boxes and pictures. Most tests draw a small PDF with textAt and ruleAt, pass it
 * to convertPages or convert, and check the Markdown, the content list and the layout read back
 * from disk. Others take a real paper, fixtures or a scan, with the text that poppler extracts as
 * the reference. The last group follows the job itself: which files it replaces, its progress, and
 * what is left after a failure, a kill or a cancel.
 */
import { copyFileSync, existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib'
import { once, range } from 'es-toolkit'
import { describe, expect, test, vi } from 'vitest'
import { ownUserData } from '../../main/host/testing/own-user-data'
import { samplePath } from '../../tests/samples'
import {
  LINE_PITCH_PT,
  makePdf,
  makeScan,
  popplerText,
  ruleAt,
  type TestPage,
  textAt,
} from '../common/pages/testing/make-pdf'
import { wordRecall } from '../common/pages/testing/word-recall'
import { engineLoader, scratchFolder } from '../common/testing/load-engine'

ownUserData()
const startEngine = engineLoader('pdf-to-markdown')
const fixture = (name: string) => join(import.meta.dirname, '../../tests/fixtures', name)
/**
 * A function, so that the sample is looked up when a test asks for it and not while the tests are
 * collected.
 */
const paper = () => samplePath('r-cran-rcpp', 'Rcpp-introduction.pdf')

type Paths = Record<'path' | 'mdPath' | 'imagePath' | 'layoutPath' | 'contentPath', string>
/**
 * The page_idx counts from 0, while pageRanges counts from 1: the range [3, 3] gives items with a
 * page_idx of 2.
 */
type Listed = { type: string; bbox: number[]; page_idx: number; text?: string; img_path?: string }
type LayoutPage = { page_idx: number; page_size: number[]; para_blocks: { bbox: number[] }[] }

/**
 * Reads the results back from the paths that the engine returns, so the tests see what was really
 * written. A failed job rejects before anything is read.
 */
async function convert(path: string, options = {}) {
  // The options come last and may replace inputFiles, which is why some tests pass an empty path.
  const paths = await (await startEngine()).call<Paths>('convert', { inputFiles: [path], ...options })
  return {
    ...paths,
    markdown: readFileSync(paths.mdPath, 'utf8'),
    items: JSON.parse(readFileSync(paths.contentPath, 'utf8')) as Listed[],
    layout: JSON.parse(readFileSync(paths.layoutPath, 'utf8')).pdf_info as LayoutPage[],
  }
}

const convertPages = async (...pages: (TestPage | string)[]) =>
  convert(await makePdf(join(scratchFolder(), 'made.pdf'), pages))

describe('reading order and blocks', () => {
  test('a real paper keeps its words in order, its structure, and no running heads', async () => {
    const { markdown, items, layout, mdPath } = await convert(paper())
    const reference = popplerText(paper())
    // The running heads are left out of the Markdown, so not every word of the reference can be
    // found again.
    expect(wordRecall(reference, markdown)).toBeGreaterThan(0.95)
    expect(wordRecall(reference, markdown, 5)).toBeGreaterThan(0.85)
    expect(markdown).toMatch(/^# Extending R with C\+\+: A Brief Introduction to Rcpp\n/)
    expect(markdown).toContain('\n## First Steps with Rcpp\n')
    expect(markdown).toContain('```\nisOddR <- function(num = 10L) {\n   result <- (num %% 2L == 1L)\n')
    expect(markdown).toContain('beyond the scope of this paper. However') // Hyphenated at the end of a page.
    // In a figure the caption follows the picture, while itemMarkdown puts that of a table in
    // front.
    expect(markdown).toMatch(/!\[\]\(images\/\w{64}\.\w+\)\n\n\*\*Fig\. 1\.\*\* Graphical/)
    expect(markdown).not.toContain('Rcpp Vignette')
    // The paths of pictures are relative to the folder of the Markdown file, so they are resolved
    // from there.
    for (const { img_path } of items)
      if (img_path) expect(existsSync(join(mdPath, '..', img_path))).toBe(true)
    const boxes = layout.flatMap(({ page_idx, para_blocks }) =>
      para_blocks.map(({ bbox }) => [page_idx, bbox]),
    )
    // Both files must list the same boxes in the same order, so that a block of the layout can be
    // matched with its item by position.
    expect(boxes).toEqual(items.map(({ page_idx, bbox }) => [page_idx, bbox]))
  })

  test('columns are read one after the other, although the file goes row by row', async () => {
    const left = [
      'The whales of the northern sea sing their songs',
      'through the winter, and no sailor has ever under-',
      'stood a word of them, although many have tried',
      'to write the tunes down in the log books that are',
    ]
    const right = [
      'kept on board of every ship that leaves the port.',
      'Some of these books can still be seen in the hall',
      'of the museum, where they lie under thick glass',
      'in the dark.',
    ]
    // Each step draws a line of the left column and then its neighbour on the right at the same
    // height, so reading in file order would mix the columns.
    const rows = left.map(
      (line, at) =>
        textAt(72, 150 + at * LINE_PITCH_PT, line) + textAt(300, 150 + at * LINE_PITCH_PT, right[at] ?? ''),
    )
    // Drawn first although it stands lowest, while the title is drawn last and stands at the top.
    // Their places in the result can thus come from their positions alone.
    const across = textAt(150, 250, 'This line stands across both columns and so it comes after them.')
    const { markdown } = await convertPages(
      across + rows.join('') + textAt(220, 100, 'Songs of the Sea', 'Bold', 18),
    )
    // The word that is divided at the end of a line is expected whole: "under- stood" becomes
    // "understood".
    const text = [...left, ...right].join(' ').replace('under- ', 'under')
    expect(markdown).toBe(
      `# Songs of the Sea\n\n${text}\n\nThis line stands across both columns and so it comes after them.\n`,
    )
  })

  // In the first case a backslash before the closing bracket is enough to break the link, and the
  // underscore within a word needs none, as it can't begin emphasis. The second copy of the text
  // drawn twice is off by 0.3 points, like a shadow, and must vanish.
  test.each([
    [
      'text that looks like markup',
      textAt(72, 200, '# It costs $5 and $6, <b> * [a](b) snake_case'),
      String.raw`\# It costs \$5 and \$6, \<b> \* [a\](b) snake_case`,
    ],
    ['lists', textAt(72, 200, ['1. Hoist the sail', '2. Steer north']), '1. Hoist the sail\n2. Steer north'],
    [
      'text drawn twice',
      textAt(72, 200, 'Shadow of a word') + textAt(72.3, 200.3, 'Shadow of a word'),
      'Shadow of a word',
    ],
    [
      'code with its indents',
      textAt(72, 200, ['if (a) {', '  b("\\\\")', '}'], 'Mono'),
      '```\nif (a) {\n  b("\\\\")\n}\n```',
    ],
  ])('%s', async (_, content, expected) => {
    // The newline at the end comes from toMarkdown, which adds one to the last block.
    expect((await convertPages(content)).markdown).toBe(`${expected}\n`)
  })

  test('entries of lists and footnotes are texts, which the reading view translates, each with its own place', async () => {
    const entries = textAt(72, 200, ['1. Hoist the sail', '2. Steer north', '- Wait for wind', '(a) Sing'])
    // The rule above it and the smaller type set the footnote apart from the text.
    const footnote = ruleAt(72, 180, 690) + textAt(72, 700, '1 A sail is a large piece of cloth.', 'Roman', 8)
    const { items, layout, markdown } = await convertPages(
      textAt(72, 150, ['The crew has three things to do on this fine morning of the spring.']) +
        entries +
        footnote,
    )
    expect(items.map(({ type, text }) => [type, text])).toEqual([
      ['text', 'The crew has three things to do on this fine morning of the spring.'],
      ['text', '1. Hoist the sail'],
      ['text', '2. Steer north'],
      ['text', '- Wait for wind'],
      ['text', '(a) Sing'],
      ['text', '> 1 A sail is a large piece of cloth.'],
    ])
    // The entry "(a)" stands after an empty line because Markdown has no such list mark:
    // listEntryMarkdown writes it as a paragraph, which LIST_ENTRY doesn't match.
    expect(markdown).toContain('\n1. Hoist the sail\n2. Steer north\n- Wait for wind\n\n(a) Sing\n\n> 1 A')
    const tops = layout[0]?.para_blocks.map(({ bbox }) => bbox[1] ?? 0) ?? []
    // Six different tops for six items show that each entry has a box of its own and doesn't share
    // that of the whole list.
    expect(new Set(tops).size).toBe(6)
  })

  test('words keep their web address, also on two lines, but no address of another kind', async () => {
    const path = await makePdf(join(scratchFolder(), 'links.pdf'), [
      textAt(72, 200, ['The crew may read the very long story of', 'the sea before it starts.']),
    ])
    const document = await PDFDocument.load(readFileSync(path))
    // Rect holds left, bottom, right and top in points, measured from the bottom of the page,
    // unlike the y of textAt, which is measured from the top.
    const linkTo = (URI: string, Rect: number[]) => ({
      Type: 'Annot',
      Subtype: 'Link',
      Rect,
      A: { S: 'URI', URI: PDFString.of(URI) },
    })
    // The first two areas cover "story of" at the end of one line and "the sea" at the start of
    // the next. As they share an address, one link must come out of them. The third lies over the
    // first words of the text, which stay plain because of its ftp address.
    const links = [
      linkTo('https://sea.org/', [206, 588, 300, 600]),
      linkTo('https://sea.org/', [72, 576, 99, 588]),
      linkTo('ftp://sea.org/', [72, 588, 110, 600]),
    ]
    document.getPage(0).node.set(PDFName.of('Annots'), document.context.obj(links))
    writeFileSync(path, await document.save())
    const text = 'The crew may read the very long [story of the sea](https://sea.org/) before it starts.'
    expect((await convert(path)).markdown).toBe(`${text}\n`)
  })

  test('a table gets its cells and its caption, and a formula becomes a picture', async () => {
    const table = [
      ruleAt(72, 300, 200),
      textAt(80, 212, 'Whale'),
      textAt(200, 212, 'Length'),
      ruleAt(72, 300, 217),
    ]
    // The small 3 stands 4 points above the line of the 30, so it is read as a superscript: 30³.
    // The other cells hold characters that would break a table or begin a tag if they weren't
    // escaped.
    const rows = [
      textAt(80, 230, ['Blue', 'A<B']),
      textAt(200, 230, ['30', '1|2']),
      textAt(210, 226, '3', 'Roman', 7),
      ruleAt(72, 300, 248),
    ]
    const formula = textAt(250, 300, 'a + b = g', 'Symbol') + textAt(500, 300, '(1)')
    const { markdown, items } = await convertPages(
      [textAt(72, 190, 'Table 1: Sizes'), ...table, ...rows, formula].join(''),
    )
    expect(markdown).toContain(
      'Table 1: Sizes\n\n| Whale | Length |\n| --- | --- |\n| Blue | 30³ |\n| A\\<B | 1\\|2 |',
    )
    // The cell is escaped twice in the HTML: first for Markdown, which gives A\<B, then for HTML,
    // which turns the < into an entity. The array must match in length too, so the formula and its
    // number make one item.
    expect(items).toMatchObject([
      {
        type: 'table',
        table_caption: ['Table 1: Sizes'],
        table_body: expect.stringContaining('<td>A\\&lt;B</td>'),
      },
      { type: 'equation', img_path: expect.stringMatching(/^images\//) },
    ])
  })

  test('a table may have heads over several columns, empty cells and entries of two lines', async () => {
    const rules = [200, 230, 290].map((y) => ruleAt(72, 420, y))
    // The upper head spans both columns of numbers. Markdown can't merge cells, so it is expected
    // in the first of them with an empty cell after it, and the second row of heads becomes the
    // first row of the body.
    const head = [textAt(245, 212, 'Number of songs'), textAt(230, 226, 'Summer'), textAt(300, 226, 'Winter')]
    // An empty string keeps its line free. "from the harbour" has no number beside it and so
    // continues the entry above, while "Orcas" has a 4 in the last column and is a row of its own.
    const rows = [
      textAt(80, 242, ['Whales that were heard', 'from the harbour', 'Orcas', 'All']),
      textAt(240, 242, ['12', '', '', '12']),
      textAt(310, 242, ['30', '', '4', '34']),
    ]
    const { markdown } = await convertPages([...rules, ...head, ...rows].join(''))
    expect(markdown).toBe(
      [
        '|  | Number of songs |  |',
        '| --- | --- | --- |',
        '|  | Summer | Winter |',
        '| Whales that were heard from the harbour | 12 | 30 |',
        '| Orcas |  | 4 |',
        '| All | 12 | 34 |\n',
      ].join('\n'),
    )
  })

  test('the words of a table that stays a picture are kept for the search', async () => {
    const rules = [200, 217, 280].map((y) => ruleAt(72, 300, y))
    const bar = ruleAt(200, 223, 257)
    // "songs" and "night" stand above and below the short bar, like the parts of a fraction. The
    // cells aren't written to the Markdown here, but the item must still carry their words.
    const cells = [
      ...[textAt(80, 212, ['Whale', '', 'Orca', '', 'Blue']), textAt(200, 212, ['Share', '', '8'])],
      ...[textAt(200, 254, 'songs'), textAt(201, 266, 'night')],
    ]
    const { markdown, items } = await convertPages([...rules, bar, ...cells].join(''))
    expect(markdown).toMatch(/^!\[\]\(images\/\w+\.png\)\n$/)
    expect(items).toMatchObject([{ type: 'table', text: expect.stringMatching(/^Whale Share\n[\s\S]*Blue/) }])
  })

  test.each<Record<string, number | number[]>>([{ Rotate: 90 }, { CropBox: [50, 300, 500, 700] }])(
    'the reader finds a box on a page with %o',
    async (entries) => {
      const content = textAt(100, 200, 'Here it stands') + textAt(100, 600, 'Lower down')
      const { items, layout, markdown } = await convertPages({
        content,
        entries,
      })
      const [left = 0, top = 0, , bottom = 0] = items[0]?.bbox ?? []
      const height = layout[0]?.page_size[1] ?? 0
      // Subtracting from the page height turns the box into PDF coordinates, which count from the
      // bottom. Text drawn 200 points below the top must lie between 590 and 600, whether the page
      // is rotated or cropped.
      expect([left, height - bottom, height - top].map(Math.round)).toEqual([100, 590, 600])
      // The lower text lies about 190 points above the bottom, outside the CropBox, which begins
      // at 300. It must be missing there but present on the rotated page.
      expect(markdown.includes('Lower down')).toBe('Rotate' in entries)
    },
  )

  test('code and lists are recognised in the bitmap fonts of older papers, which have no names', async () => {
    const { markdown } = await convert(fixture('bitmap-fonts.pdf'))
    expect(markdown).toContain("An angle α ≤ π is β × γ in `f('x')`.\n\n- Die “große finnische Küche” – hős.")
  })

  test.each(['cairo.pdf', 'pdfkit.pdf'])('reads what %s holds', async (name) => {
    const path = fixture(`pdf-makers/${name}`)
    // The text that poppler finds in the same file is the reference, so no expected text has to be
    // kept beside the fixtures.
    expect(wordRecall(popplerText(path), (await convert(path)).markdown)).toBeGreaterThan(0.9)
  })
})

test('an outline with thousands of levels does no harm', async () => {
  // Each entry is one level deeper than the last. 5000 entries are below MAX_ENTRIES, so it is the
  // depth that is tested here: readItems gives up, no title is known, and the line stays plain
  // text instead of becoming a heading.
  const outline = range(5000).map((depth) => ({ title: 'Whales', depth, page: 0 }))
  const path = await makePdf(join(scratchFolder(), 'made.pdf'), [textAt(72, 200, 'Whales')], outline)
  expect((await convert(path)).markdown).toBe('Whales\n')
})

describe('scans', () => {
  test('a page without text is recognised by itself, column by column', async () => {
    // No isOcr is passed, so the engine has to notice by itself that the page holds no text.
    const { markdown } = await convert(await makeScan(join(scratchFolder(), 'scan.pdf'), paper()))
    // The option -l 1 ends the reference after the first page.
    const reference = popplerText(paper(), '-l', '1')
    expect(wordRecall(reference, markdown)).toBeGreaterThan(0.9)
    expect(markdown).toMatch(/# Introduction[\s\S]*Background[\s\S]*builds and expands[\s\S]*# First Steps/)
  })

  test('when recognition fails, the job names the pages', async () => {
    const engine = await startEngine({ recognizeImage: () => Promise.reject(new Error('no program')) })
    // The paper has text of its own, so isOcr is needed to make the engine call the failing
    // recognizeImage. Ranges include both ends, and one of a single page is named by one number:
    // [7, 7] gives "7".
    const options = {
      inputFiles: [paper()],
      isOcr: true,
      pageRanges: [
        [2, 4],
        [7, 7],
      ],
    }
    await expect(engine.call('convert', options)).rejects.toThrow('(pages: 2–4, 7)')
  })

  test('a formula that crosses the edge of the page becomes a picture', async () => {
    // The baseline is 4 points below the top of the page, so the letters reach beyond its edge.
    const formula = textAt(250, 4, 'a + b = g', 'Symbol')
    expect((await convertPages(formula + textAt(72, 200, 'Songs of whales'))).markdown).toMatch(/^!\[\]/)
  })
})

describe('the job', () => {
  test('a second conversion replaces its own files and no others', async () => {
    const outputDir = scratchFolder()
    const first = await convert(paper(), { outputDir, pageRanges: [[3, 3]] })
    expect(new Set(first.items.map(({ page_idx }) => page_idx))).toEqual(new Set([2]))
    // This one picture must be gone after the second run, which makes none, so the listing below
    // would show it if it were left behind.
    expect(readdirSync(first.imagePath)).toHaveLength(1)
    // The first name counts as a file of the conversion and is expected to vanish, although this
    // test wrote it. The other two belong to the user and must stay, even the one among the
    // pictures.
    for (const name of ['content_list_v2.json', 'mine.txt', 'images/mine.png'])
      writeFileSync(join(outputDir, name), '')
    const second = await convert(paper(), { outputDir, pages: 1 })
    expect(second.layout).toHaveLength(1)
    expect(readdirSync(outputDir, { recursive: true }).sort()).toEqual([
      'content-list.json',
      'full.md',
      'images',
      'images/mine.png',
      'layout.json',
      'mine.txt',
    ])
  })

  test('several files get a folder each, and the progress rises to its end', async () => {
    // The copy has the same name in another folder, so both results would go to "paper" if the
    // second didn't get a number.
    const [outputDir, copy] = [scratchFolder(), join(scratchFolder(), 'paper.pdf')]
    copyFileSync(fixture('paper.pdf'), copy)
    const reports: { progress: number }[] = []
    await convert('', {
      inputFiles: [fixture('paper.pdf'), copy],
      outputDir,
      onProgress: (report: never) => reports.push(report),
    })
    expect(readdirSync(outputDir)).toEqual(['paper', 'paper (2)'])
    // Comparing with a sorted copy lets a value repeat but not fall.
    expect(reports).toEqual(reports.toSorted((a, b) => a.progress - b.progress))
    expect(reports.at(-1)).toEqual({ statusCode: 3, progress: 100 })
  })

  // The second input is this test's own source, a file that exists but is no PDF. The range of the
  // third lies beyond the last page of its file.
  test.each([
    [{ inputFiles: [fixture('locked.pdf')] }, 'locked with a password'],
    [{ inputFiles: [import.meta.filename] }, 'damaged or no PDF'],
    [{ inputFiles: [fixture('paper.pdf')], pageRanges: [[90, 99]] }, 'names no page'],
  ])('%o fails and leaves the folder empty', async (options, message) => {
    const outputDir = scratchFolder()
    await expect(convert('', { outputDir, ...options })).rejects.toThrow(message)
    expect(readdirSync(outputDir)).toEqual([])
  })

  test('a drive that was unplugged meanwhile gets no empty folder in its place', async () => {
    const drive = join(scratchFolder(), 'drive')
    // Nothing in the test creates the drive, so the job must have made it by its first progress
    // above 0, or the rename would fail. Later reports must not rename again, since the folder is
    // gone by then.
    const unplug = once(() => renameSync(drive, `${drive}-away`))
    const onProgress = ({ progress }: { progress: number }) => progress && unplug()
    const outputDir = join(drive, 'pdf/extracted')
    await expect(convert(fixture('paper.pdf'), { outputDir, onProgress })).rejects.toThrow("doesn't exist")
    expect(existsSync(drive)).toBe(false)
  })

  test('a killed process fails the job, leaves the earlier result whole, and the next job works', async () => {
    const [engine, outputDir] = [await startEngine(), scratchFolder()]
    const earlier = await convert(fixture('paper.pdf'), { outputDir })
    // The id is read when the first progress arrives, as the process has surely started by then.
    // SIGKILL can't be caught, so the process gets no chance to tidy up.
    const kill = once(() => process.kill(engine.processIds[0] as number, 'SIGKILL'))
    const options = { inputFiles: [paper()], outputDir }
    const onProgress = ({ progress }: { progress: number }) => progress && kill()
    await expect(engine.call('convert', { ...options, onProgress })).rejects.toThrow('ended unexpectedly')
    // The killed job had the same output folder, so a job must not touch an earlier result before
    // its own is complete.
    expect(readFileSync(earlier.mdPath, 'utf8')).toBe(earlier.markdown)
    // Goes to the same engine, which has to start a new process. A rejection would fail the test,
    // so nothing more is checked.
    await engine.call('convert', { ...options, pages: 1 })
  })

  test('a cancel ends the process and leaves no file', async () => {
    const [engine, outputDir] = [await startEngine(), scratchFolder()]
    // The id passed to cancelProcess is the signalId of the job below.
    const onProgress = ({ progress }: { progress: number }) => progress && engine.call('cancelProcess', 'job')
    await expect(
      engine.call('convert', { inputFiles: [paper()], outputDir, signalId: 'job', onProgress }),
    ).rejects.toThrow('Cancelled')
    // Signal 0 sends nothing and throws if the process no longer exists. The call may reject a
    // little before the process has ended, so the check is repeated.
    await vi.waitFor(() => expect(() => process.kill(engine.processIds[0] as number, 0)).toThrow())
    // The working folder of the jobs must be empty as well, not just the output.
    expect([...readdirSync(outputDir), ...readdirSync(join(engine.dataFolder, 'jobs'))]).toEqual([])
  })
})
