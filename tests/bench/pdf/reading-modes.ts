// A switch of the reading mode deep in a long book, beside opening the bilingual file in a tab of its own.
import { mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { ViewerWindow } from '../../../base/pdf/viewer-page'
import { writeLibrary } from '../../pdf-library'
import { openHistory } from '../../pdf-translating'
import { RunningApp } from '../../running-app'
import { type Figure, median } from '../figure'
import { PlainPage } from '../reference/plain-page'
import { makeLongPdf } from './long-pdf'
import { closeDocument, openDocument } from './pdf-steps'

const RUNS = 7
const PAGES = 1158
const PAGE_NUMBER = 300
const SETTLING_MS = 3000 // The engine reads the sizes of all pages, and the next frame is prepared.

export async function measureReadingModes(folder: string): Promise<Figure[]> {
  const app = new RunningApp('dist', writeTranslatedBook(folder))
  await app.open()
  try {
    await app.page.evaluate((pageIndex) => {
      localStorage.setItem('reader-book', JSON.stringify({ pageIndex, scale: 'page-width' }))
    }, PAGE_NUMBER - 1)
    await app.page.evaluate(openDocument, 'book')
    await (await openHistory(app.page)).getByRole('button', { name: 'View' }).click()
    const page = await PlainPage.takeOver(app)
    const settled = async <T>(step: () => Promise<T>) => wait(SETTLING_MS).then(step)

    const switches: number[] = []
    for (let run = 0; run < RUNS; run++) {
      await settled(() => page.evaluate(switchMode, 'original'))
      switches.push(await settled(() => page.evaluate(switchMode, 'bilingual')))
    }
    const openings: number[] = []
    for (let run = 0; run < RUNS; run++) {
      await page.evaluate(closeDocument)
      openings.push((await settled(() => page.evaluate(openDocument, 'dual'))).fromClick)
    }
    page.close()
    const bare = { what: 'opening that file', value: median(openings) }
    return [
      {
        what: 'To bilingual at page 300, both drawn',
        value: median(switches),
        unit: 'ms',
        bare,
        ratioLimit: 1.5,
      },
    ]
  } finally {
    await app.stop()
  }
}

/** The bilingual file is a document of the library too. Returns the folder of the user data. */
function writeTranslatedBook(folder: string): string {
  const userData = mkdtempSync(join(folder, 'reading-modes-'))
  writeLibrary(userData, [
    { name: 'book', pdf: makeLongPdf(PAGES) },
    { name: 'dual', pdf: makeLongPdf(PAGES * 2) },
  ])
  const entry = {
    lang: 'zh_cn',
    provider: 'bench',
    translatePlugin: 'PDF2ZH',
    path: { dual: '/pdf/dual/dual.pdf' },
  }
  writeFileSync(
    join(userData, 'Sivu.library/pdf/book/translates.json'),
    JSON.stringify([['zh_cn-bench-PDF2ZH', entry]]),
  )
  return userData
}

/** Runs in the window. Returns the milliseconds from the click until the new pages have replaced the old ones. */
async function switchMode(mode: string) {
  const oldFrame = document.querySelector('.primary > iframe')
  const pressed = performance.now()
  document.querySelector<HTMLElement>(`.reading-mode-tabs [value="${mode}"]`)?.click()
  while (oldFrame?.isConnected) await new Promise((resolve) => setTimeout(resolve, 1))
  const time = performance.now() - pressed
  const pages = document.querySelector<HTMLIFrameElement>('.primary > iframe')?.contentWindow as ViewerWindow
  const { currentPageNumber } = pages.PDFViewerApplication.pdfViewer
  if (!pages.document.querySelector(`[data-page-number="${currentPageNumber}"] canvas`))
    throw new Error(`Page ${currentPageNumber} is not drawn`)
  return time
}
