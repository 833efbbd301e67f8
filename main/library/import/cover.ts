// Stores the covers of documents. A cover is a picture named "cover" beside its document.
import { access } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import {
  appLogger,
  downloadRemoteFile,
  ensureFolder,
  type Handlers,
  pathExists,
  replaceFile,
} from '../../host'
import { readFrame } from '../assets/media'
import { getLibraryPath, sideFile, toLibraryRelative } from '../disk/files'
import { copyFileWithProgress } from '../disk/host-files'
import { type Picture, readEpubCover, readFirstPicture } from '../documents/epub-package'

export const coverRequests = { 'file.saveFileCover': saveFileCover } satisfies Handlers

/** Returns the cover's path in the library, or "" for a picture that can't be stored. */
async function saveFileCover(path: string, dataUrl: string, workspaceId?: string): Promise<string> {
  try {
    const library = getLibraryPath(workspaceId)
    await access(library)
    const cover = await savePicture(parseDataUrl(dataUrl), await sideFile(path, 'cover', workspaceId))
    return toLibraryRelative(library, cover)
  } catch (error) {
    appLogger.warn('Failed to save a cover:', error)
    return ''
  }
}

function parseDataUrl(dataUrl: string): Picture {
  const [, type, data] = /^data:([^;,]+);base64,(.+)$/s.exec(dataUrl) ?? []
  if (!type || !data) throw new Error('Invalid base64 data')
  return { type, bytes: Buffer.from(data, 'base64') }
}

const PICTURE_TYPES = new Map([
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.png', 'image/png'],
  ['.gif', 'image/gif'],
])

/** Returns the path of the picture, which is the given one with an extension. */
async function savePicture({ type, bytes }: Picture, pathWithoutExtension: string): Promise<string> {
  const [extension] = [...PICTURE_TYPES].find(([, known]) => known === type) ?? []
  if (!extension) throw new Error(`Unsupported image type: "${type}"`)
  const path = pathWithoutExtension + extension
  await ensureFolder(dirname(path))
  await replaceFile(path, bytes)
  return path
}

/** Returns the path of the cover, or undefined for a book without pictures. */
export async function createEpubCover(epub: string): Promise<string | undefined> {
  const cover = (await readEpubCover(epub)) ?? (await readFirstPicture(epub))
  return cover && (await savePicture(cover, join(dirname(epub), 'cover')))
}

export const VIDEO_EXTENSIONS = ['.mp4', '.mov', '.avi', '.mkv', '.webm', '.flv', '.wmv']

/**
 * Takes the cover from the given web address or local file, or else from the video itself. Returns undefined for a
 * sound file without a cover.
 */
export async function createMediaCover(media: string, coverUrl = ''): Promise<string | undefined> {
  const cover = join(dirname(media), 'cover.png')
  try {
    if (/^https?:\/\//i.test(coverUrl)) await downloadRemoteFile(coverUrl, cover)
    else if (coverUrl && (await pathExists(coverUrl))) await copyFileWithProgress(coverUrl, cover)
  } catch (error) {
    appLogger.warn('下载或复制视频封面失败:', error)
  }
  if (await pathExists(cover)) return cover
  if (!VIDEO_EXTENSIONS.includes(extname(media))) return undefined
  const frame = await readFrame(media)
  if (frame.length === 0) return undefined
  await replaceFile(cover, frame)
  return cover
}
