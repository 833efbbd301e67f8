// Exports a Markdown text with its pictures, or the documents of a folder, as a zip archive.
import { readdir } from 'node:fs/promises'
import { basename, join, posix } from 'node:path'
import { messageOf } from '../../../base/values'
import type {
  ExportResult,
  FolderZipEntry,
  MarkdownExportBundle,
  WorkspaceFolderZipOptions,
} from '../../../bridge/records'
import { appLogger, entryOf, hostText, pathExists, type RequestGroup } from '../../host'
import type { Dialogs } from '../../platform'
import { getLibraryPath, resolveInputPath } from '../disk/files'
import { listFolder, sanitizeFileName } from '../disk/host-files'
import { requireInLibrary } from '../disk/library-presence'
import { writeZip, type ZipEntry } from './zip-writer'

/**
 * The kind of entry that names a file on disk instead of carrying its content. Pictures stay in
 * this form until the archive is written, so listing them loads none of their bytes.
 */
type FileEntry = Extract<ZipEntry, { file: string }>

// Paths are resolved before the dialog opens, because another workspace may be current when it closes.
export const exportZipRequests: RequestGroup = ({ platform: { dialogs } }) => ({
  'file.exportNoteWithImages': async (markdown, noteId, title, usedImages) => {
    try {
      const library = getLibraryPath()
      const folder = entryOf(join(library, 'note'), noteId)
      // Awaited before anything is listed or asked, so a rejection here ends in the `catch` below
      // and no dialog opens.
      await requireInLibrary(library, folder)
      // Without `usedImages` the note is exported with no pictures at all, whereas
      // `zipMarkdownBundle` then takes the whole folder.
      const pictures = await listPictures(folder, usedImages)
      // The `await` keeps a rejection, for example from the dialog, inside this `try`. A bare
      // `return` would let it pass the `catch`.
      return await saveMarkdownZip(dialogs, { markdown, fileName: title }, pictures)
    } catch (error) {
      return { success: false, message: `Failed to export note: ${messageOf(error) || 'Unknown error'}` }
    }
  },
  'file.exportMarkdownBundle': (bundle) =>
    zipMarkdownBundle(dialogs, bundle).catch(toFailure('导出 Markdown ZIP 文件失败:')),
  'file.exportWorkspaceFolderZip': (options) =>
    exportFolderZip(dialogs, options).catch(toFailure('导出文件夹 ZIP 失败:')),
})

/**
 * Builds the handler for a rejected export: the first call fixes the log text, the second receives
 * the error and turns it into an ordinary result, so the request itself doesn't reject.
 */
const toFailure = (logText: string) => (error: unknown) => {
  appLogger.error(logText, error)
  return { success: false, message: `export fail: ${messageOf(error)}` }
}

async function zipMarkdownBundle(dialogs: Dialogs, bundle: MarkdownExportBundle): Promise<ExportResult> {
  const { usedImages, imageDirectory = '', workspaceId } = bundle
  const folder = await resolveInputPath(imageDirectory, workspaceId)
  // An empty list counts like a missing one, so the whole folder is taken if it exists. If it
  // doesn't, `listPictures` gets no names and returns an empty list.
  const isWhole = !usedImages?.length && (await pathExists(folder))
  return saveMarkdownZip(
    dialogs,
    bundle,
    await (isWhole ? listFolder(folder) : listPictures(folder, usedImages)),
  )
}

function saveMarkdownZip(dialogs: Dialogs, bundle: MarkdownExportBundle, pictures: FileEntry[]) {
  const name = sanitizeFileName(bundle.fileName)
  // Drops everything but letters, digits and underscores, so ".md" becomes "md" and "tar.gz"
  // becomes "targz". If nothing is left, "md" is used.
  const extension = bundle.documentExtension?.replace(/\W/g, '') || 'md'
  const text = { name: `${name}.${extension}`, content: bundle.markdown }
  return saveZip(dialogs, hostText('exportMarkdownZip'), name, [text, ...movedInto('images', pictures)])
}

async function exportFolderZip(dialogs: Dialogs, options: WorkspaceFolderZipOptions): Promise<ExportResult> {
  const missing: string[] = []
  const entries: ZipEntry[] = []
  for (const entry of options.entries) {
    // "/a/b.md" becomes "a/b.md". A path of slashes alone becomes empty and is skipped without
    // being reported as missing.
    const name = entry.zipPath.replace(/^\/+/, '')
    if (!name) continue
    const found = await toZipEntries(name, entry)
    // Only entries of other types can end up here, since a Markdown entry yields at least its own
    // text.
    if (!found.length) missing.push(name)
    entries.push(...found)
  }
  const result = await saveZip(
    dialogs,
    hostText('exportFolderZip'),
    sanitizeFileName(options.zipName || 'folder'),
    entries,
  )
  // The list of missing names goes with a written archive only; a cancelled or failed export is
  // returned as it is.
  return result.success && missing.length ? { ...result, missing } : result
}

/** Returns an empty list when the file is missing. */
async function toZipEntries(name: string, entry: FolderZipEntry): Promise<ZipEntry[]> {
  if (entry.type !== 'markdown') {
    const file = await resolveInputPath(entry.sourcePath, entry.workspaceId)
    return (await pathExists(file)) ? [{ name, file }] : []
  }
  // Pictures land beside their text: "a/b.md" gets "a/images/x.png", and "b.md" gets
  // "images/x.png", because joining removes the "." that `dirname` returns.
  const { markdown = '', imageDirectory = '', imageTargetDir = 'images', usedImages, workspaceId } = entry
  const pictures = await listPictures(await resolveInputPath(imageDirectory, workspaceId), usedImages)
  return [
    { name, content: markdown },
    ...movedInto(posix.join(posix.dirname(name), imageTargetDir), pictures),
  ]
}

/** Returns the named pictures that lie directly in the folder. */
async function listPictures(folder: string, names: string[] = []): Promise<FileEntry[]> {
  if (!names.length || !(await pathExists(folder))) return []
  // Names may come with folders: "images/x.png" selects "x.png". Names that end alike select the
  // same file once.
  const wanted = new Set(names.map((name) => basename(name)))
  return (await readdir(folder, { withFileTypes: true }))
    .filter((entry) => entry.isFile() && wanted.has(entry.name))
    .map(({ name }) => ({ name, file: join(folder, name) }))
}

/**
 * Joins with `posix` because names in an archive need forward slashes on Windows too. Only the
 * name changes; `file` still points to the source.
 */
const movedInto = (folder: string, entries: FileEntry[]) =>
  entries.map((entry) => ({ ...entry, name: posix.join(folder, entry.name) }))

/**
 * The last step of each export. Only writing lies inside the `try`, so a failing dialog rejects
 * and is left to the request's own handler.
 */
async function saveZip(
  dialogs: Dialogs,
  title: string,
  name: string,
  entries: ZipEntry[],
): Promise<ExportResult> {
  const filters = [{ name: 'ZIP', extensions: ['zip'] }]
  const filePath = await dialogs.save({ title, defaultPath: `${name}.zip`, filters })
  if (!filePath) return { success: false, canceled: true, message: 'Export cancelled' }
  try {
    await writeZip(filePath, entries)
    return { success: true, filePath }
  } catch (error) {
    appLogger.error('An archive was not written:', error)
    return { success: false, message: `Failed to create zip file: ${messageOf(error)}` }
  }
}
