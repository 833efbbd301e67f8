// Lists the content of a folder's archive, with its subfolders. Text files are exported as edited Markdown, all other
// documents unchanged.
import { groupBy } from 'es-toolkit'
import type { FolderZipEntry, WorkspaceFolderZipOptions } from '../../../bridge/records'
import { buildUniqueName } from '../../common/file-names'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { buildMarkdownWorkspaceFileExport } from './file-bundle'
import {
  getResolvedFileBaseName,
  getResolvedFileExtension,
  rewriteMarkdownImagePaths,
  sanitizeZipSegment,
  withoutRoot,
} from './zip-names'

/**
 * A folder of the archive while its content is being named. The set is shared by all that lies
 * directly in it, so a file can't take the name of a subfolder.
 */
interface ZipFolder {
  path: string
  /** The names of its files and subfolders. */
  usedNames: Set<string>
}

export async function buildWorkspaceFolderZipOptions(
  host: Pick<Sivu, 'file'>,
  folder: FolderRecord,
  folders: FolderRecord[],
  files: LibraryFileRecord[],
): Promise<WorkspaceFolderZipOptions> {
  // The record in the list wins over the one passed in, so the archive gets its name from the list
  // when the folder is there.
  const root = folders.find(({ folderId }) => folderId === folder.folderId) ?? folder
  const zipName = sanitizeZipSegment(root.name)
  const filesByFolder = groupBy(files, ({ folderId }) => folderId ?? '')
  const entries: FolderZipEntry[] = []
  // All folders are collected before the first file is named, so subfolders keep their names and a
  // file that clashes gets the number.
  for (const [folderId, zipFolder] of collectZipFolders(root.folderId, zipName, folders)) {
    // Files are handled one after another, so numbers follow the order of the list.
    for (const file of filesByFolder[folderId] ?? [])
      entries.push(
        file.classify === 'md' ? await toMarkdownEntry(host, file, zipFolder) : toFileEntry(file, zipFolder),
      )
  }
  return { zipName, entries }
}

/** Returns the folders by their ids, breadth first. */
function collectZipFolders(
  rootId: string,
  rootPath: string,
  folders: FolderRecord[],
): Map<string, ZipFolder> {
  // The root is in the map from the start, so a cycle in the parent ids can't add it again.
  const found = new Map<string, ZipFolder>([[rootId, { path: rootPath, usedNames: new Set() }]])
  // A Map's loop also visits entries that are added while it runs, so the map serves as the queue
  // and deeper levels follow by themselves.
  for (const [parentId, { path, usedNames }] of found) {
    for (const { folderId, pid, name } of folders) {
      if (pid !== parentId || found.has(folderId)) continue
      const unique = buildUniqueName(sanitizeZipSegment(name), usedNames)
      found.set(folderId, { path: `${path}/${unique}`, usedNames: new Set() })
    }
  }
  return found
}

async function toMarkdownEntry(
  host: Pick<Sivu, 'file'>,
  file: LibraryFileRecord,
  { path, usedNames }: ZipFolder,
): Promise<FolderZipEntry> {
  const { markdown, fileName, workspaceId, imageDirectory, usedImages } =
    await buildMarkdownWorkspaceFileExport(host, file)
  const name = buildUniqueName(sanitizeZipSegment(fileName), usedNames, '.md')
  // The unique name also names the picture folder, so two documents of one folder can both have a
  // "shot.png".
  const imageTargetDir = `images/${name}`
  return {
    type: 'markdown',
    zipPath: `${path}/${name}.md`,
    markdown: rewriteMarkdownImagePaths(markdown, imageTargetDir),
    workspaceId,
    imageDirectory,
    usedImages,
    imageTargetDir,
  }
}

function toFileEntry(file: LibraryFileRecord, { path, usedNames }: ZipFolder): FolderZipEntry {
  // The error ends the whole export, so no archive silently lacks a document.
  if (!file.path)
    throw new Error(
      storeMessage('sivu2842', '文件缺少路径信息: {{name}}', { name: file.name || file.fileId }),
    )
  // The empty fallback matters: with the usual one, a file without an extension would end in
  // ".Untitled".
  const extension = sanitizeZipSegment(getResolvedFileExtension(file), '')
  const suffix = extension && `.${extension}`
  // The base name has lost its extension already, so "pic.PNG" becomes "pic" and then "pic.png",
  // not "pic.PNG.png".
  const name = buildUniqueName(getResolvedFileBaseName(file), usedNames, suffix)
  return {
    type: 'file',
    zipPath: `${path}/${name}${suffix}`,
    sourcePath: withoutRoot(file.path),
    workspaceId: file.workspaceId,
  }
}
