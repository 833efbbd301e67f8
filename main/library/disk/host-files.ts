// File work that several areas of the host share, and where the files that ship with the application lie.
import { createHash } from 'node:crypto'
import { constants, createReadStream } from 'node:fs'
import { copyFile, type FileHandle, open, readdir, readFile } from 'node:fs/promises'
import { extname, join, relative, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { cutText } from '../../../base/cut-text'
import { cleanFileName } from '../../../base/file-names'
import {
  appLogger,
  type Handlers,
  inside,
  pathExists,
  placeFile,
  requireNoLinkOutside,
  resolveResourcePath,
} from '../../host'
import { wholePercents } from './whole-percents'

export const hostFileRequests = {
  'file.getRealPath': (path, resourceFolder = 'apps') =>
    join(resolveResourcePath(`../${resourceFolder}`, resourceFolder), path),
  'file.getFonts': readFont,
} satisfies Handlers

async function readFont(fileName: string): Promise<string> {
  try {
    const font = inside(resolveResourcePath('../fonts', './resources/fonts'), fileName)
    if (!font) throw new Error(`"${fileName}" is no name of a font file`)
    return await readFile(font, 'base64')
  } catch (error) {
    appLogger.error('读取字体文件失败:', error)
    throw error
  }
}

export interface CopyOptions {
  /** Called once for each whole percent. */
  onProgress?(percent: number): void
  signal?: AbortSignal
}

/** The copy gets its name only when it is complete. Without `overwrite`, a target that exists stays as it is. */
export async function copyFileWithProgress(
  source: string,
  target: string,
  { overwrite, ...options }: CopyOptions & { overwrite?: boolean } = {},
): Promise<void> {
  if (!overwrite && (await pathExists(target))) return
  await requireNoLinkOutside(source)
  await placeFile(target, (beside) => copyInto(source, beside, options))
}

/** When the copying fails, the incomplete copy stays. */
export async function copyInto(source: string, target: string, options: CopyOptions = {}): Promise<void> {
  if (!options.onProgress && !options.signal) return copyFile(source, target, constants.COPYFILE_FICLONE)
  if (await shareContent(source, target)) return
  const from = await open(source)
  try {
    const to = await open(target, 'w')
    await copyInChunks(from, to, options).finally(() => to.close())
  } finally {
    await from.close()
  }
}

/** Some file systems let both files share their blocks, which takes no time. Returns false on the others. */
const shareContent = (source: string, target: string): Promise<boolean> =>
  copyFile(source, target, constants.COPYFILE_FICLONE_FORCE).then(
    () => true,
    () => false,
  )

const CHUNK_BYTES = 1024 * 1024

/** Reuses one buffer, which takes half the time of a stream. */
async function copyInChunks(from: FileHandle, to: FileHandle, { onProgress, signal }: CopyOptions) {
  const chunk = Buffer.allocUnsafe(CHUNK_BYTES)
  const report = wholePercents((percent) => onProgress?.(percent))
  const { size } = await from.stat()
  for (let copied = 0; copied < size; report(copied, size)) {
    signal?.throwIfAborted()
    const { bytesRead } = await from.read(chunk, 0, CHUNK_BYTES)
    if (bytesRead === 0) throw new Error('The file has shrunk while it was copied')
    await to.writeFile(chunk.subarray(0, bytesRead))
    copied += bytesRead
  }
}

/**
 * Returns all files below the folder. `name` is the path within the folder, with forward slashes as in archives. Links
 * are left out, because they may lead to any file of the user's.
 */
export async function listFolder(folder: string): Promise<{ name: string; file: string }[]> {
  return (await readdir(folder, { recursive: true, withFileTypes: true }))
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .map((file) => ({ name: relative(folder, file).replaceAll(sep, '/'), file }))
}

export async function sha256File(path: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}

/** Callers only add short extensions. */
const MAX_NAME_BYTES = 240

/** Returns a name that every system allows, cut to `maxLength` characters with its extension kept. */
export function sanitizeFileName(name: string, maxLength = 100): string {
  const safe = cleanFileName(name.replace(/^\.+|\.+$/g, ''), { maxBytes: MAX_NAME_BYTES })
  if (!safe) return 'unnamed_file'
  if (safe.length <= maxLength) return safe
  const extension = extname(safe)
  const kept = Math.max(0, maxLength - extension.length - 3)
  return `${cutText(safe, kept)}...${extension}`
}
