// Reads a book for its translation, and writes a copy with changed chapters.
import { rm } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { Mutex } from 'es-toolkit'
import { messageOf } from '../../../base/values'
import type { ChangedChapter } from '../../../bridge/epub'
import { appLogger, hostText, inside, type RequestGroup } from '../../host'
import { resolveWorkspaceFilePath, type WorkspaceFilePath } from '../disk/files'
import { listFolder, sanitizeFileName } from '../disk/host-files'
import { isDocumentFolder } from '../disk/remove-document'
import { EPUB_TYPE, unpackEpub } from '../documents/epub-package'
import { parseEpub } from '../documents/epub-parse'
import { writeZip, type ZipEntry } from './zip-writer'

/** If two requests unpacked the same book, they would delete each other's files. */
const unpacking = new Mutex()

export const epubRequests: RequestGroup = ({ platform: { dialogs } }) => ({
  'file.epubParse': async (path) => {
    const book = await resolveWorkspaceFilePath(path)
    if (isInOwnFolder(book)) await unpackBeside(book)
    return parseEpub(book.path)
  },

  'file.exportEpub': async ({ path, name, workspaceId }, chapters) => {
    try {
      const book = await resolveWorkspaceFilePath(path, workspaceId)
      const target = await dialogs.save({
        title: hostText('exportEpub'),
        defaultPath: `${sanitizeFileName(name.replace(/\.epub$/i, ''))}.epub`,
        filters: [{ name: 'EPUB', extensions: ['epub'] }],
      })
      if (!target) return { success: false, message: 'cancel' }
      await writeChangedCopy(book, chapters, target)
      return { success: true }
    } catch (error) {
      appLogger.error('export-epub error:', error)
      return { success: false, message: messageOf(error) }
    }
  },
})

/** Returns whether the book has a folder of its own. In any other folder, "parse" may belong to the user. */
const isInOwnFolder = ({ path, dirPath, dataDest }: WorkspaceFilePath) =>
  isDocumentFolder(relative(dataDest, dirPath), relative(dataDest, path))

async function unpackBeside({ path, dirPath }: WorkspaceFilePath) {
  const folder = join(dirPath, 'parse')
  await unpacking.acquire()
  try {
    await removeFolder(folder)
    await unpackEpub(path, folder)
  } finally {
    unpacking.release()
  }
}

/**
 * Unpacks the book again instead of using the folder "parse", which may be incomplete after a crash or while the book
 * is being read.
 */
async function writeChangedCopy(book: WorkspaceFilePath, chapters: ChangedChapter[], target: string) {
  const folder = join(book.dirPath, `temp_export_${Date.now()}`)
  const changed = chapters.map(({ href, xml }) => {
    const file = inside(folder, href)
    if (!file) throw new Error(`The chapter "${href}" lies outside the book`)
    return { name: relative(folder, file).replaceAll(sep, '/'), content: xml }
  })
  try {
    await unpackEpub(book.path, folder)
    const files = await listFolder(folder)
    // Other readers expect the type at the very start of the file. The map keeps the first position of a name and its
    // last content, so "mimetype" is listed twice.
    const type = { name: 'mimetype', content: EPUB_TYPE }
    const entries = new Map<string, ZipEntry>(
      [type, ...files, ...changed, type].map((entry) => [entry.name, entry]),
    )
    await writeZip(
      target,
      [...entries.values()].map((entry) => ({ ...entry, compress: false })),
    )
  } finally {
    await removeFolder(folder).catch((error) => appLogger.warn('Cleanup error:', error))
  }
}

const removeFolder = (folder: string) => rm(folder, { recursive: true, force: true })
