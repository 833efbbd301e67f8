// A folder of large PDFs as one archive.
import { randomBytes } from 'node:crypto'
import { createWriteStream, mkdtempSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { range } from 'es-toolkit'
import yazl from 'yazl'
import { writeLibrary } from '../pdf-library'
import { residentMemoryOf } from '../processes'
import { RunningApp } from '../running-app'
import { storesOf } from '../window-stores'
import { type Figure, timed } from './figure'

/**
 * Has the running application export a folder of ten random files as a zip and times it, while a
 * timer reads the resident memory of the host. Then yazl packs the same files directly in this
 * process, which gives the reference for the time. The memory figure is the highest reading less
 * the one taken just before the export. The size of the archive is checked before any figure is
 * made of it.
 */
const FILE_COUNT = 10
const FILE_BYTES = 30e6
const SAMPLE_MS = 20

export async function measureFolderZip(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'zip-'))
  const names = range(FILE_COUNT).map((index) => `paper${index}`)
  const pdf = randomBytes(FILE_BYTES) // as little compressible as a PDF
  writeLibrary(
    userData,
    names.map((name) => ({ name, pdf })),
  )
  const target = join(userData, 'folder.zip')
  const env = { SIVU_BUILTIN_PLUGINS: mkdtempSync(join(folder, 'none-')) }
  const app = new RunningApp('dist', userData, { dialogs: [target], env })
  try {
    await app.open()
    const stores = await storesOf(app.page)
    await stores.evaluate(async ({ dataStore, workspaceStore }, names) => {
      await workspaceStore.addFolder()
      await dataStore.updateFileData({ folderId: workspaceStore.allFolderList[0]?.folderId }, names)
    }, names)
    const host = Number(app.host.pid)
    const before = residentMemoryOf(host)
    // Starting from the first reading keeps `peak - before` at zero or above, even if no sample is
    // taken.
    let peak = before
    const sampling = setInterval(() => {
      peak = Math.max(peak, residentMemoryOf(host))
    }, SAMPLE_MS)
    const time = await timed(() =>
      stores.evaluate(async ({ libraryExports, workspaceStore }) => {
        for (const one of workspaceStore.allFolderList) await libraryExports.exportWorkspaceFolderToZip(one)
      }),
    ).finally(() => clearInterval(sampling))
    // Random bytes do not shrink, so a whole archive has at least 10 × 30e6 = 300,000,000 bytes,
    // and its headers on top.
    if (statSync(target).size < FILE_COUNT * FILE_BYTES) throw new Error('The archive is incomplete')
    const bare = { what: 'bare yazl, which compresses', value: await timed(() => zipBare(userData, names)) }
    return [
      { what: 'Folder of 300 MB as a zip', value: time, unit: 'ms', ratioLimit: 1.2, bare },
      {
        what: 'More memory of the host meanwhile',
        value: peak - before,
        unit: 'MB',
        limit: 100,
        bare: { what: 'its memory before', value: before },
      },
    ]
  } finally {
    await app.stop()
  }
}

function zipBare(userData: string, names: string[]) {
  const zip = new yazl.ZipFile()
  for (const name of names)
    zip.addFile(join(userData, 'Sivu.library/pdf', name, `${name}.pdf`), `${name}.pdf`)
  // yazl finishes the archive only after `end()`, which must follow the last `addFile`; without it
  // the pipeline would never resolve.
  zip.end()
  return pipeline(zip.outputStream, createWriteStream(join(userData, 'bare.zip')))
}
