// Imports documents from the disk. Each is copied into a folder of its own in the library, with its record beside it.
import type { Stats } from 'node:fs'
import { chmod, rm, stat } from 'node:fs/promises'
import { basename, dirname, extname, join, parse, resolve } from 'node:path'
import { JobLimit } from '../../../base/job-limit'
import type { Classify, ImportReply, LibraryFileRecord, SaveFileOptions } from '../../../bridge/records'
import { appLogger, type GroupContext, type Handlers, notify } from '../../host'
import { readVideoInfo } from '../assets/media'
import { backUpDocument } from '../backup/document-backup'
import { makeDocumentFolder } from '../disk/document-folder'
import { type Call, callInThread, statInThread } from '../disk/file-work'
import { classifyExtension, getLibraryPath, toLibraryRelative } from '../disk/files'
import { type CopyOptions, copyInto } from '../disk/host-files'
import { noteNewDocument } from '../disk/new-documents'
import { readDocxExcerpt } from '../documents/docx-excerpt'
import { zipEpubFolder } from '../documents/epub-package'
import { createEpubCover, createMediaCover } from './cover'
import {
  createRecord,
  METADATA,
  readFacts,
  type StoredDocument,
  workspaceOf,
  writeMetadata,
} from './stored-document'

/** The window may send many files at once, and without a limit the host would run out of file handles. */
const imports = new JobLimit(8)

export const importRequests = ({ window }: Pick<GroupContext, 'window'>) => {
  const running = new Map<string, AbortController>()
  return {
    async 'file.saveFile'(source: string, fileId: string, options?: SaveFileOptions) {
      const cancelled = new AbortController()
      running.set(fileId, cancelled)
      const onProgress = (progress: number) => notify(window, 'file-import-progress', { fileId, progress })
      try {
        return await imports.run(() =>
          saveFile(source, fileId, options, { onProgress, signal: cancelled.signal }),
        )
      } finally {
        if (running.get(fileId) === cancelled) running.delete(fileId)
      }
    },
    /** The import requests of these files fail, and leave nothing in the library. */
    'file.cancelImport'(fileIds: string[]) {
      for (const fileId of fileIds) running.get(fileId)?.abort()
    },
  } satisfies Handlers
}

async function saveFile(
  path: string,
  fileId: string,
  options: SaveFileOptions = {},
  copying: CopyOptions = {},
): Promise<ImportReply> {
  copying.signal?.throwIfAborted()
  const library = getLibraryPath(options.workspaceId)
  const source = await findSource(resolve(path))
  if (!source) return { metadata: null }
  const ext = extname(source.fileName).toLowerCase()
  const folder = await createDocumentFolder(library, classifyExtension(ext), fileId)
  const id = basename(folder)
  const target = join(folder, id + ext)
  const name = options.fileName || parse(source.fileName).name
  const document = { fileId: id, name, ext, path: target, library }
  try {
    const record = await store(source, document, copying)
    const workspace = workspaceOf(library)
    await backUpDocument(
      { ...document, name: parse(source.fileName).name },
      workspace && { ...workspace, name: options.worspaceName || workspace.name },
    )
    const reply = await describe(record, target, library, { ...options, signal: copying.signal })
    copying.signal?.throwIfAborted()
    noteNewDocument(library, folder)
    return reply
  } catch (error) {
    await rm(folder, { recursive: true, force: true })
    throw error
  }
}

interface Source {
  path: string
  fileName: string
  stats: Stats
}

async function findSource(path: string): Promise<Source | undefined> {
  const stats = await statInThread(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error
  })
  if (!stats) return undefined
  const fileName = basename(path)
  // A folder is an unpacked book, even if its name doesn't end in ".epub".
  return { path, stats, fileName: stats.isDirectory() ? fileName.replace(/(\.epub)?$/i, '.epub') : fileName }
}

/** Adds "-1" to an id until it is free. */
async function createDocumentFolder(library: string, classify: Classify, fileId: string): Promise<string> {
  for (let id = fileId; ; id += '-1') {
    const { folder, isNew } = await makeDocumentFolder(library, classify, id)
    if (isNew) return folder
  }
}

const SMALL_BYTES = 16 * 1024 * 1024 // Such a file is copied before the user could cancel.
const TINY_BYTES = 256 * 1024 // Copying such a file hardly delays the thread's other calls.

/** Copies the document before it writes the record, so that no list names an incomplete document. */
async function store(
  { path, stats }: Source,
  document: Omit<StoredDocument, 'stats'>,
  copying: CopyOptions,
): Promise<LibraryFileRecord> {
  const target = document.path
  if (stats.isDirectory()) {
    await zipEpubFolder(path, target)
    const record = createRecord({ ...document, stats: await stat(target) })
    await callInThread(toWrite(record, target))
    return record
  }
  // Reading a pipe or a device might never end.
  if (!stats.isFile()) throw new Error(`"${path}" is no file`)
  const record = createRecord({ ...document, stats })
  if (stats.size <= TINY_BYTES) {
    await callInThread(['copyFileSync', path, target], toWrite(record, target))
  } else {
    await copyInto(path, target, stats.size > SMALL_BYTES ? copying : {})
    await callInThread(toWrite(record, target))
  }
  const isReadOnly = (stats.mode & 0o200) === 0
  if (isReadOnly) await chmod(target, 0o644) // The user can change documents in the library.
  return record
}

/** Writes the file in place. Its folder is new, so there is no older version that a crash could destroy. */
const toWrite = (record: LibraryFileRecord, path: string): Call => [
  'writeFileSync',
  join(dirname(path), METADATA),
  JSON.stringify(record),
]

/** Returns the record with the data that the document itself contains, for the window's list. */
async function describe(
  record: LibraryFileRecord,
  path: string,
  library: string,
  { coverUrl, signal }: { coverUrl?: string; signal?: AbortSignal },
): Promise<ImportReply> {
  if (record.ext === '.docx') return { metadata: record, fileBuffer: await readDocxExcerpt(path) }
  if (record.classify === 'media') return describeMedia(record, path, library, coverUrl?.trim())
  if (record.classify === 'epub') return describeBook(record, path, library)
  return { metadata: { ...record, ...(await readFacts(path, record.classify, signal)) } }
}

async function describeBook(record: LibraryFileRecord, path: string, library: string): Promise<ImportReply> {
  try {
    const cover = await createEpubCover(path)
    if (cover) return { metadata: record, coverUrl: toLibraryRelative(library, cover) }
  } catch (error) {
    appLogger.warn('Failed to find the cover of a book:', error)
  }
  return { metadata: record }
}

const NO_VIDEO_INFO = { duration: 0, bitrate: 0, format: '', codec: '' }

async function describeMedia(
  record: LibraryFileRecord,
  path: string,
  library: string,
  coverUrl?: string,
): Promise<ImportReply> {
  const videoInfo = await readVideoInfo(path).catch((error) => {
    appLogger.warn('Failed to read the facts of a media file:', error)
    return NO_VIDEO_INFO
  })
  const metadata = { ...record, videoInfo }
  try {
    const cover = await createMediaCover(path, coverUrl)
    if (!cover) return { metadata }
    await writeMetadata(path, metadata)
    return { metadata, coverUrl: toLibraryRelative(library, cover) }
  } catch (error) {
    appLogger.warn('处理视频信息或封面时出错:', error)
    return { metadata: record }
  }
}
