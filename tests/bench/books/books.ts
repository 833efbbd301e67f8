// Opening books and turning their pages in the running program, beside the bare library in a browser of its own.
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { makeBook, PICTURE, paragraphs, sampleBook } from '../../books/make-book'
import type { StoredBook } from '../../pdf-library'
import { type Figure, median, ratio } from '../figure'
import { type Programs, startBarePage, startWithLibrary } from '../pdf/pdf-programs'
import { closeOurs, openBare, openOurs, showBilingual, turnPages } from './book-steps'

/**
 * Compares the program with the bare library in opening books and turning pages, and measures the
 * memory left after closing them. Both programs get the same books: ours through its library, the
 * bare page from a map of paths. The measurements share these two programs and run one after
 * another, and each closes its book in ours so that the next starts without one. The page size
 * found in ours is handed to the bare library, so both lay out the same area.
 */
const RUNS = 5
const TURNS = 20
const MARKS = 500
const PICTURES_MB = 100
const OPENING_ALLOWANCE_MS = 150
const CYCLES = 20

export async function measureBooks(folder: string): Promise<Figure[]> {
  const books = await makeBooks()
  const files = new Map<string, Buffer>([
    ['/', readFileSync('tests/bench/reference/bare-epub.html')],
    ...LIBRARY_SCRIPTS.map((path) => [`/${path}`, readFileSync(path)] as const),
    ...books.map(({ name, epub }) => [`/books/${name}.epub`, epub] as const),
  ])
  const [ours, bare] = await Promise.all([
    startWithLibrary(folder, books),
    startBarePage(folder, (url) => files.get(url), 'ePub'),
  ])
  try {
    return [
      await compareOpening({ ours, bare }, 'policy', 'A real book, to its text'),
      await compareOpening({ ours, bare }, 'pictures', 'A book of 100 MB, to its text'),
      ...(await compareTurning({ ours, bare })),
      await measureHeapGrowth({ ours, bare }),
    ]
  } finally {
    await Promise.all([ours.stop(), bare.stop()])
  }
}

const LIBRARY_SCRIPTS = [
  'node_modules/jszip/dist/jszip.min.js',
  'node_modules/@likecoin/epub-ts/dist/epub.umd.js',
]

async function makeBooks(): Promise<StoredBook[]> {
  const names = Array.from({ length: PICTURES_MB }, (_, index) => `picture${index}.png`)
  // Random bytes hardly compress, so each picture adds about 1 MB to the finished book whatever
  // the packing does. A hundred of them make the 100 MB that the figure names.
  const pictures = await makeBook({
    chapters: names.map((name) => `${paragraphs('A', 5)}<img src="${name}" alt=""/>`),
    files: Object.fromEntries(names.map((name) => [name, Buffer.concat([PICTURE, randomBytes(2 ** 20)])])),
  })
  // An EPUB CFI gives child elements even numbers, so index 0 leads to step 2 and index 1 to step
  // 4: one mark for each of the 500 paragraphs of the book 'marked'. It spans the characters from
  // 10 to 150.
  const annotations = Array.from({ length: MARKS }, (_, index) => ({
    id: `MARK${index}`,
    type: index % 2 ? 'underline' : 'highlight',
    color: '#DAA520',
    text: 'Marked words',
    cfiRange: `epubcfi(/6/2!/4/${2 * index + 2},/1:10,/1:150)`,
    chapter: '/c0.xhtml',
    tags: [],
    authorName: '',
  }))
  const translation = Array.from({ length: MARKS }, () => ({
    text: '守塔人爬上九十一级台阶，修剪灯芯。'.repeat(5),
  }))
  return [
    { name: 'policy', epub: sampleBook('debian-policy', 'policy.epub') },
    { name: 'pictures', epub: pictures },
    {
      name: 'marked',
      epub: await makeBook({ chapters: [paragraphs('A', MARKS)] }),
      annotations,
      translates: [['zh_cn-service-c0', translation]],
    },
  ]
}

async function compareOpening({ ours, bare }: Programs, name: string, what: string): Promise<Figure> {
  const [our, their]: [number[], number[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    const { ms, ...size } = await ours.page.evaluate(openOurs, name)
    our.push(ms)
    await ours.page.evaluate(closeOurs)
    their.push(await bare.page.evaluate(openBare, name, size))
  }
  // The limit follows the bare library: if that takes 200 ms, ours may take 1.5 * 200 + 150 = 450
  // ms.
  const reference = { what: 'the bare library', value: median(their) }
  return {
    what,
    unit: 'ms',
    value: median(our),
    limit: 1.5 * reference.value + OPENING_ALLOWANCE_MS,
    bare: reference,
  }
}

async function compareTurning({ ours, bare }: Programs): Promise<Figure[]> {
  const { ms, ...size } = await ours.page.evaluate(openOurs, 'marked')
  const marks = await ours.page.evaluate(showBilingual)
  // Turning pages with fewer marks would be easier work and make the figure too good, so a missing
  // mark stops the benchmark.
  if (marks !== MARKS) throw new Error(`Only ${marks} marks are drawn`)
  const our = await ours.page.evaluate(turnPages, TURNS)
  await ours.page.evaluate(closeOurs)
  await bare.page.evaluate(openBare, 'marked', size)
  const their = await bare.page.evaluate(turnPages, TURNS)
  return [
    ratio('Page turn, 500 marks, bilingual', median(our.times), 1.5, 'bare next()', median(their.times)),
    {
      what: 'Longest block meanwhile',
      unit: 'ms',
      value: our.longestBlock,
      limit: 100,
      bare: { what: 'the bare library', value: their.longestBlock },
    },
  ]
}

/** A closed book that stayed in memory would add the size of its file each time. */
async function measureHeapGrowth({ ours: { page } }: Programs): Promise<Figure> {
  const heapMB = async () => {
    // Without this collection, garbage not yet freed would count as memory in use. The backing
    // storage is added because the contents of array buffers lie outside the used heap.
    await page.send('HeapProfiler.collectGarbage')
    const usage = await page.send<{ usedSize: number; backingStorageSize: number }>('Runtime.getHeapUsage')
    return (usage.usedSize + usage.backingStorageSize) / 2 ** 20
  }
  const before = await heapMB()
  let oneBook = 0
  for (let cycle = 0; cycle < CYCLES; cycle++) {
    await page.evaluate(openOurs, 'policy')
    // The right side runs only while oneBook is 0, thus in the first cycle, with the book still
    // open. Later cycles skip this measurement.
    oneBook ||= (await heapMB()) - before
    await page.evaluate(closeOurs)
  }
  return {
    what: 'Heap after twenty closed books',
    unit: 'MB',
    value: (await heapMB()) - before,
    limit: 5,
    bare: { what: 'one open book', value: oneBook },
  }
}
