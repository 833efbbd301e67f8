// File work that several areas of the host share, and where the files that ship with the application lie.
import { createHash } from 'node:crypto'
import { constants, createReadStream, createWriteStream } from 'node:fs'
import { copyFile, readFile, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import {
  appLogger,
  type Handlers,
  inside,
  pathExists,
  placeFile,
  resolveResourcePath,
  unzipWith7z,
} from '../host'

export const hostFileRequests = {
  'file.getRealPath': (path, resourceFolder = 'apps') =>
    join(resolveResourcePath(`../${resourceFolder}`, resourceFolder), path),
  'file.getFonts': readFont,
} satisfies Handlers

async function readFont(fileName: string): Promise<string> {
  try {
    // A falsy result of `inside` becomes an error, which is logged below and thrown again, so the
    // caller still learns of it.
    const font = inside(resolveResourcePath('../fonts', './resources/fonts'), fileName)
    if (!font) throw new Error(`"${fileName}" is no name of a font file`)
    return await readFile(font, 'base64')
  } catch (error) {
    appLogger.error('读取字体文件失败:', error)
    throw error
  }
}

interface CopyOptions {
  /** Otherwise a target that exists stays as it is. */
  overwrite?: boolean
  /** Percent, with two decimals. */
  onProgress?(percent: number): void
}

/**
 * Both ways of copying write to the path that `placeFile` hands over, not to `target` itself.
 * Without `onProgress`, `COPYFILE_FICLONE` lets the file system share the blocks where it can and
 * otherwise makes an ordinary copy.
 */
export async function copyFileWithProgress(
  source: string,
  target: string,
  { overwrite, onProgress }: CopyOptions = {},
): Promise<void> {
  // This counts as success, but `onProgress` isn't called, so a caller can't wait for 100 percent.
  if (!overwrite && (await pathExists(target))) return
  await placeFile(target, (beside) =>
    onProgress
      ? copyInChunks(source, beside, onProgress)
      : copyFile(source, beside, constants.COPYFILE_FICLONE),
  )
}

const CHUNK_BYTES = 128 * 1024

async function copyInChunks(source: string, target: string, onProgress: (percent: number) => void) {
  const { size } = await stat(source)
  let copied = 0
  const chunks = createReadStream(source, { highWaterMark: CHUNK_BYTES })
  // The listener starts the flow of data, but only after the current code has run. Keep `pipeline`
  // in the same run, without an `await` in between, or the first chunks could miss the writer.
  chunks.on('data', (chunk) => {
    copied += chunk.length
    // Rounded down to two decimals: 131072 of 300000 bytes give 4369 / 100 = 43.69. An empty file
    // sends no chunk, so nothing is divided by zero.
    onProgress(Math.floor((copied * 10_000) / size) / 100)
  })
  await pipeline(chunks, createWriteStream(target))
}

export const extractArchive = (
  archive: string,
  folder: string,
  onProgress?: (percent: number) => void,
): Promise<void> => unzipWith7z(archive, folder, ({ percent }) => onProgress?.(percent))

export async function sha256File(path: string): Promise<string> {
  const hash = createHash('sha256')
  // Streaming keeps a large file out of memory. The digest may be taken only after this has
  // finished.
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}

const FORBIDDEN_IN_NAMES = /[<>:"/\\|?*]/g

/** "" when nothing is left. */
export const cleanFileName = (name: string): string => name.replace(FORBIDDEN_IN_NAMES, '-').trim()

/** Cut to `maxLength` characters, keeping the extension. */
export function sanitizeFileName(name: string, maxLength = 100): string {
  const safe = name
    .replace(FORBIDDEN_IN_NAMES, '-')
    .replace(/\s+/g, ' ')
    .replace(/^\.+|\.+$/g, '')
    .trim()
  // A name of dots alone ends up here, while "???" becomes "---" and is kept.
  if (!safe) return 'unnamed_file'
  if (safe.length <= maxLength) return safe
  const extension = extname(safe)
  // The 3 stands for the dots put in below. With a limit of 100 and ".pdf", 93 characters are
  // kept: 93 + 3 + 4 = 100. A negative number would make `slice` count from the end, hence the
  // lower bound of 0.
  const kept = Math.max(0, maxLength - extension.length - 3)
  return `${safe.slice(0, kept)}...${extension}`
}
