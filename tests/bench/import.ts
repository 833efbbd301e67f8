// A thousand real PDFs, from the drop on the window until they are listed, beside the bare requests that store them.
import { linkSync, mkdtempSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Figure, median, ratio, timed } from './figure'
import { startWithLibrary } from './pdf/pdf-programs'
import { realImports } from './real-documents'
import type { PlainPage } from './reference/plain-page'

/**
 * Drops a thousand PDFs on the window and times it until the home page counts them, then has
 * another new library store the same files by bare requests. The two kinds alternate in each run,
 * and the ratio of their medians is the result. The source files are written once and used by all
 * runs, while each measurement starts the application on a library of its own, which is removed
 * afterwards.
 */
const RUNS = 3
const COUNT = 1000
const SETTLING_MS = 2000 // The window loads its other pages after the start.

export async function measureImport(folder: string): Promise<Figure[]> {
  const paths = writeSources(mkdtempSync(join(folder, 'sources-')))
  const drops = []
  const requests = []
  for (let run = 0; run < RUNS; run++) {
    drops.push(await timeInNewLibrary(folder, (page) => dropUntilListed(page, paths)))
    requests.push(await timeInNewLibrary(folder, (page) => timed(() => page.evaluate(saveFiles, paths))))
  }
  return [ratio('1,000 PDFs dropped, until listed', median(drops), 2, 'the bare requests', median(requests))]
}

function writeSources(folder: string): string[] {
  const pdfs = realImports()
  const pathOf = (index: number) => join(folder, `paper-${index}.pdf`)
  return Array.from({ length: COUNT }, (_, index) => {
    // The first indexes get a file with content, the others a hard link to one of those in turn.
    // With 40 PDFs, `paper-95` links to `paper-15`, which exists by then because the remainder is
    // always a lower index.
    const pdf = pdfs[index]
    if (pdf) writeFileSync(pathOf(index), pdf)
    else linkSync(pathOf(index % pdfs.length), pathOf(index))
    return pathOf(index)
  })
}

async function timeInNewLibrary(folder: string, work: (page: PlainPage) => Promise<number>) {
  const runFolder = mkdtempSync(join(folder, 'import-'))
  const { page, stop } = await startWithLibrary(runFolder, [])
  try {
    await wait(SETTLING_MS)
    return await work(page)
  } finally {
    await stop()
    // The application has to stop first, as it works in this folder. The retries help when files
    // are still busy.
    await rm(runFolder, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function dropUntilListed(page: PlainPage, files: string[]): Promise<number> {
  const place = { x: 900, y: 500, data: { items: [], files, dragOperationsMask: 1 } }
  const drag = (type: string) => page.send('Input.dispatchDragEvent', { type, ...place })
  await drag('dragEnter')
  await drag('dragOver')
  // The clock starts at the drop, without the two drag events before it. Waiting starts together
  // with the drop, not after its answer, so listing that begins early is not missed.
  return timed(() => Promise.all([drag('drop'), page.evaluate(whenListed, COUNT)]))
}

/** Waits until the home page counts all documents, since they are listed in several steps. */
async function whenListed(count: number) {
  // Without the counter on the page the count is 0, so the polling simply goes on.
  while (Number(document.querySelector('sup')?.textContent ?? 0) < count)
    await new Promise((resolve) => setTimeout(resolve, 10))
  await new Promise(requestAnimationFrame)
}

async function saveFiles(paths: string[]) {
  await Promise.all(
    paths.map((path, index) => SIVU.file.saveFile(path, String(index), { workspaceId: 'bench' })),
  )
}
