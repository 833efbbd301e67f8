/*
 * Measures how the application converts and translates PDFs, using a paper, a scan made from it
 * and generated books. For the paper and the scan, the text that Poppler reads is the reference
 * for lost words, and a simpler process gives the time to compare with. For the books, the memory
 * for 50 pages is the yardstick for 500. One chat service answers all translations, so it is added
 * before the first of them and stops after the last.
 */
import { copyFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { makeScan, popplerText } from '../../../engines/common/pages/testing/make-pdf'
import { wordRecall } from '../../../engines/common/pages/testing/word-recall'
import { readProcessOutput } from '../../../main/platform'
import { addTranslationService, convertPdf, translatePdf } from '../../plugins/pdf-calls'
import type { RunningApp } from '../../running-app'
import { samplePath } from '../../samples'
import { startChatService } from '../../stand-ins/start-chat-service'
import type { Figure } from '../figure'
import { makeLongPdf } from '../pdf/long-pdf'
import { cancelTime, peakMemory, standstillDuring } from './job-figures'

export async function measurePdf(app: RunningApp, folder: string): Promise<Figure[]> {
  const paper = join(folder, 'paper.pdf')
  copyFileSync(samplePath('r-cran-rcpp', 'Rcpp-introduction.pdf'), paper)
  const service = await startChatService()
  try {
    await addTranslationService(app, service.url)
    return [
      ...(await measurePaper(app, paper)),
      ...(await measureScan(app, paper, folder)),
      ...(await measureBooks(app, folder)),
    ]
  } finally {
    service.stop()
  }
}

async function measurePaper(app: RunningApp, paper: string): Promise<Figure[]> {
  // The process prints the text and also draws the pages, so one run gives both the reference time
  // and the text in file order.
  const drawing = await withTime(() =>
    readProcessOutput(process.execPath, ['tests/bench/engines/bare-pdf.mjs', paper]),
  )
  const conversion = await withTime(() => convertPdf(app, paper))
  const translation = await withTime(() => translatePdf(app, paper, { model: 'chinese' }))
  const reference = popplerText(paper)
  // Compares both texts with the same reference. With length 1 single words count; with 5, runs of
  // five words, which also break when the order of reading is wrong.
  const lost = (what: string, length: number, limit: number): Figure => ({
    what,
    value: lostPercent(reference, conversion.result, length),
    unit: '%',
    limit,
    bare: { what: 'pdf.js in file order', value: lostPercent(reference, String(drawing.result), length) },
  })
  const bare = { what: 'a process that draws it', value: drawing.seconds }
  // Millions of bytes, not 1024 × 1024.
  const megabytes = (path: string) => statSync(path).size / 1e6
  return [
    lost('Markdown of a paper, words lost', 1, 5),
    lost('The same, runs of five words', 5, 15),
    { what: 'Converting its 8 pages', value: conversion.seconds, unit: 's', bare, ratioLimit: 2.5 },
    { what: 'Translating them', value: translation.seconds, unit: 's', bare, ratioLimit: 4 },
    {
      what: 'The translation adds',
      value: megabytes(translation.result.single) - megabytes(paper),
      unit: 'MB',
      limit: 1,
      bare: { what: 'the paper', value: megabytes(paper) },
    },
  ]
}

async function measureScan(app: RunningApp, paper: string, folder: string): Promise<Figure[]> {
  const picture = join(folder, 'page.png')
  // With no name for the output, pdftoppm writes the picture to standard output. The option -l 1
  // ends after the first page.
  writeFileSync(picture, await readProcessOutput('pdftoppm', ['-r', '150', '-l', '1', '-png', paper]))
  const scan = await makeScan(join(folder, 'scan.pdf'), paper)
  // Recognises the picture without any PDF work, so the difference to the conversion is what the
  // conversion adds.
  const recognition = await withTime(() => app.page.evaluate((path) => SIVU.app.ocr(path), picture))
  const conversion = await withTime(() => convertPdf(app, scan))
  // Without a result the text is empty, and the words count as lost instead of the run failing.
  const recognized = recognition.result ? recognition.result.textBoxes.map(({ text }) => text).join('\n') : ''
  // Only the first page, to match the picture.
  const reference = popplerText(paper, '-l', '1')
  return [
    {
      what: 'A scanned page, words lost',
      value: lostPercent(reference, conversion.result),
      unit: '%',
      limit: 10,
      bare: { what: 'recognition alone', value: lostPercent(reference, recognized) },
    },
    {
      what: 'Converting it',
      value: conversion.seconds,
      unit: 's',
      bare: { what: 'recognition alone', value: recognition.seconds },
      ratioLimit: 2,
    },
  ]
}

async function measureBooks(app: RunningApp, folder: string): Promise<Figure[]> {
  const [short, long] = [join(folder, '50.pdf'), join(folder, '500.pdf')]
  writeFileSync(short, makeLongPdf(50))
  writeFileSync(long, makeLongPdf(500))
  // The keys are also the plugin ids that cancelTime calls, so they can't be renamed freely.
  const jobs = {
    PDF2MD: (path: string, signalId?: string) => convertPdf(app, path, { signalId }),
    PDF2ZH: (path: string, signalId?: string) => translatePdf(app, path, { model: 'chinese', signalId }),
  }
  const figures: Figure[] = []
  for (const [id, job] of Object.entries(jobs)) {
    // The short book runs first and in the same application, so the memory that the host holds
    // anyway is in both values.
    const bare = { what: '50 pages', value: await peakMemory(app, () => job(short)) }
    // The value is filled in below, while the pauses are recorded: one run of the long book serves
    // two figures.
    const memory = { what: `Memory for 500 pages: ${id}`, value: 0, unit: 'MB', bare, ratioLimit: 2 }
    const standstill = await standstillDuring(app, id, async () => {
      memory.value = await peakMemory(app, () => job(long))
    })
    // The signal id lets the cancelling call find this job, which the earlier runs didn't need.
    figures.push(memory, standstill, await cancelTime(app, id, (signalId) => job(long, signalId)))
  }
  return figures
}

/**
 * Turns the share of words found into the percentage lost: a recall of 0.97 gives 3.
 */
const lostPercent = (reference: string, text: string, length = 1) =>
  (1 - wordRecall(reference, text, length)) * 100

/**
 * Like timed, but keeps the result, because the text or the paths are needed for further figures.
 */
async function withTime<T>(work: () => Promise<T>): Promise<{ result: T; seconds: number }> {
  const started = performance.now()
  const result = await work()
  return { result, seconds: (performance.now() - started) / 1000 }
}
