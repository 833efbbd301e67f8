// How fast the host reads and writes the list of a large library, and for how long it is blocked meanwhile.
import { appendFileSync, mkdirSync, mkdtempSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Sivu } from '../../bridge/sivu'
import { makePdf } from '../../main/library/testing/pdf-fixture'
import { RunningApp } from '../running-app'
import { type Figure, median, timed } from './figure'
import { PlainPage } from './reference/plain-page'
import { heartbeat, longestStandstill, startIdleProcess } from './standstill'

/**
 * Writes a list of made-up records, starts the application on it and sends requests for the list
 * from the window. With 10,000 records it times reading and storing the list, beside parsing the
 * same file in this process. With 100,000 it looks for the longest standstill of the host while
 * imports and writes of the list overlap, beside an idle Node.js process. Both parts start the
 * application in the same way, and the list has to be complete before that.
 */
declare const SIVU: Sivu

const RUNS = 3

export async function measureLargeLibrary(folder: string): Promise<Figure[]> {
  return [...(await measureList(folder)), await measureStandstill(folder)]
}

async function measureList(folder: string): Promise<Figure[]> {
  const { app, page, list } = await startWith(folder, 10_000)
  const times: { read: number; write: number; bare: number }[] = []
  for (let run = 0; run < RUNS; run++) {
    // Reads the file anew each time, so the reference includes the disk access and not the parsing
    // alone.
    const bare = await timed(async () => JSON.parse(readFileSync(list, 'utf8')))
    times.push({ ...(await page.evaluate(readAndWrite)), bare })
  }
  page.close()
  await app.stop()
  const figure = (what: string, key: 'read' | 'write'): Figure => ({
    what,
    unit: 'ms',
    limit: 500,
    value: median(times.map((time) => time[key])),
    bare: { what: 'parsing the file', value: median(times.map(({ bare }) => bare)) },
  })
  return [figure('The list of 10,000 documents', 'read'), figure('Storing that list', 'write')]
}

async function measureStandstill(folder: string): Promise<Figure> {
  const { app, page } = await startWith(folder, 100_000)
  const idle = await startIdleProcess()
  const programs = [app.host, idle]
  await Promise.all(programs.map(longestStandstill)) // Forgets the standstills of the start.
  const pdfs = makePdfs(folder, 500)
  for (let run = 0; run < RUNS; run++) {
    await page.evaluate(readAndWrite)
    // The run is part of the ids, so the 500 files become 1,500 different documents, from
    // `run-0-0` to `run-2-499`.
    await page.evaluate(storeTogether, pdfs, `run-${run}`)
  }
  // Both programs are asked at the same time and after the same work, so a pause of the whole
  // machine shows in the reference too.
  const [value = 0, bare = 0] = await Promise.all(programs.map(longestStandstill))
  idle.kill()
  page.close()
  await app.stop()
  const what = 'Standstill with 100,000 documents'
  return { what, value, unit: 'ms', limit: 50, bare: { what: 'an idle Node.js', value: bare } }
}

async function startWith(folder: string, count: number) {
  const userData = mkdtempSync(join(folder, 'large-library-'))
  const list = join(userData, 'Sivu.library/file.json')
  writeRecords(list, count)
  // Node.js reads these options only when a process starts, so they cannot be added to a running
  // host.
  const app = new RunningApp('dist', userData, { env: { NODE_OPTIONS: heartbeat } })
  await app.open()
  const page = await PlainPage.takeOver(app)
  return { app, page, list }
}

/**
 * Records are written in whole batches, so a count should be a multiple of this: 1,500 would give
 * 2,000 records. Batches also keep the text of 100,000 records from being built in memory at once.
 */
const RECORDS_PER_WRITE = 1000

function writeRecords(path: string, count: number) {
  mkdirSync(dirname(path), { recursive: true })
  for (let start = 0; start < count; start += RECORDS_PER_WRITE) {
    const records = Array.from({ length: RECORDS_PER_WRITE }, (_, index) => makeRecord(start + index))
    // Joins the batches into one array. Each loses its own brackets, so `[a,b]` becomes `a,b`,
    // with an opening bracket before the first batch and a comma before each later one. The count
    // must be above zero, or the opening bracket is never written.
    appendFileSync(path, (start === 0 ? '[' : ',') + JSON.stringify(records).slice(1, -1))
  }
  appendFileSync(path, ']')
}

const TIME = '2026-01-01T10:00:00.000Z'
/**
 * The fraction makes the four times in `stat` longer in the file than whole milliseconds would be.
 */
const TIME_MS = Date.parse(TIME) + 0.1234

/** The record is as long as that of a common paper. */
function makeRecord(index: number) {
  // Padding keeps each id unique and equally long: index 42 ends in `000000000042`.
  const fileId = `5f0c3c1e-7a52-4d0b-8000-${String(index).padStart(12, '0')}`
  return {
    fileId,
    name: `On the motion of document number ${index} through a large library`,
    ext: '.pdf',
    path: `/pdf/${fileId}/${fileId}.pdf`,
    size: 1_234_567,
    classify: 'pdf',
    cTime: TIME,
    stat: {
      dev: 64768,
      mode: 33188,
      nlink: 1,
      uid: 1000,
      gid: 1000,
      rdev: 0,
      blksize: 4096,
      ino: 7_654_321,
      size: 1_234_567,
      blocks: 2416,
      atimeMs: TIME_MS,
      mtimeMs: TIME_MS,
      ctimeMs: TIME_MS,
      birthtimeMs: TIME_MS,
      atime: TIME,
      mtime: TIME,
      ctime: TIME,
      birthtime: TIME,
    },
    pagesCount: 12,
    title: `On the motion of document number ${index}`,
    author: 'A. Author, B. Author',
    subject: 'A subject of some length, as papers have it',
    keywords: 'motion, library, document',
    creator: 'LaTeX with hyperref package',
    producer: 'pdfTeX-1.40.21',
    folderId: '',
    tags: [],
    creationDate: 'D:20240131120000Z',
    modificationDate: 'D:20240131120000Z',
    byteSize: '1.18',
  }
}

/**
 * The sources lie in a folder beside the library, not in it, so the application has to import them
 * like files from elsewhere.
 */
function makePdfs(folder: string, count: number): string[] {
  const sources = mkdtempSync(join(folder, 'sources-'))
  return Array.from({ length: count }, (_, index) => {
    const path = join(sources, `${index}.pdf`)
    makePdf(path, { pages: [''] })
    return path
  })
}

/** Runs in the window. Returns the milliseconds of both requests. */
async function readAndWrite() {
  const started = performance.now()
  // The clock runs in the window, so the time includes the transfer of the whole list from the
  // host and not only the host's work.
  const list = await SIVU.file.getData()
  const read = performance.now() - started
  await SIVU.file.updateData(list)
  // Writing is what remains of the total: if reading ends after 40 ms and storing after 100 ms, it
  // took 60 ms.
  return { read, write: performance.now() - started - read }
}

/** Runs in the window. Imports documents while the list of documents is stored several times. */
async function storeTogether(pdfs: string[], id: string) {
  const list = await SIVU.file.getData()
  // All requests are sent before any is awaited, so 500 imports compete with three writes of the
  // full list. A single failure rejects the whole step and ends the measurement.
  await Promise.all([
    ...pdfs.map((path, index) => SIVU.file.saveFile(path, `${id}-${index}`)),
    ...[1, 2, 3].map(() => SIVU.file.updateData(list)),
  ])
}
