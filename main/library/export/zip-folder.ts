import { createReadStream, createWriteStream } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { extname, join, relative, sep } from 'node:path'
import type { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import yazl from 'yazl'
import { placeFile } from '../../host'
import { classifyExtension } from '../disk/files'
import { REPLACED_FOLDER } from '../disk/replaced-files'

/** What the folder holds stands at the archive's root. Links are left out: they may lead to any file of the user's. */
export async function zipFolder(folder: string, target: string): Promise<void> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name))
  const zip = new yazl.ZipFile()
  zip.on('error', (error) => (zip.outputStream as PassThrough).destroy(error))
  for (const file of files) {
    if (file === target) continue
    const name = relative(folder, file).replaceAll(sep, '/')
    if (name.startsWith(`${REPLACED_FOLDER}/`)) continue
    // Opened when its turn comes, and read without a size: the user goes on working meanwhile.
    zip.addReadStreamLazy(name, { compress: isText(file) }, (add) => add(null, createReadStream(file)))
  }
  zip.end()
  await placeFile(target, (path) => pipeline(zip.outputStream, createWriteStream(path)))
}

/** The formats of other documents are compressed already. */
const isText = (file: string) => ['md', 'unknown'].includes(classifyExtension(extname(file).toLowerCase()))
