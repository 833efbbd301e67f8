// Requests that read, write and delete single files. Unless a request says otherwise, paths are those of records in the
// current or the given library.
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { DocumentPlace } from '../../../bridge/records'
import { appLogger, ensureFolder, type Handlers, pathExists, requireNoLinkOutside, settled } from '../../host'
import { loadDocuments } from '../documents'
import { readWorkspaces } from '../workspaces/workspace-list'
import { eraseFolder } from './erase'
import {
  documentToWrite,
  getLibraryPath,
  placeOf,
  replaceInLibrary,
  requireAbsolute,
  resolveInputPath,
  resolveWorkspaceFilePath,
} from './files'
import { readInLibrary } from './library-presence'
import { requireOutsideFile } from './outside-files'

export const fileRequests = {
  'file.ensureDir': async (path) => {
    await ensureFolder(requireAbsolute(path))
    return true as const
  },
  'file.pathExist': (path) => pathExists(path),
  'file.fileExist': async ({ path, workspaceId }) => {
    // The path may also exist in the current library, where it would be another file.
    const isListed = (await readWorkspaces()).some((workspace) => workspace.workspaceId === workspaceId)
    if (workspaceId && !isListed) return false
    // A document behind a link counts as existing. When it is opened, the error then says why it can't be used.
    const file = placeOf(path, workspaceId)?.path
    return file ? pathExists(file) : false
  },

  'file.readTxt': async (path) => {
    const text = await readLibraryFile(path, undefined)
    return text && JSON.parse(text.toString())
  },
  'file.updateTxt': async (path, text) => {
    if (typeof text !== 'string') throw new TypeError('A text was expected')
    const document = documentToWrite(path)
    await replaceInLibrary(document, () => text)
    return document.file
  },
  'file.updatePDFFile': async (bytes, path) => {
    if (!(bytes?.length > 0)) throw new TypeError('The document has no content')
    await replaceInLibrary(documentToWrite(path), () => bytes)
  },
  'file.readDocx': async ({ path, workspaceId }) => readBytes(await resolveInputPath(path, workspaceId)),
  'file.readFileUint8': (path, isAbsolutePath, workspaceId) =>
    isAbsolutePath ? readOutsideFile(path) : readLibraryFile(path, workspaceId),
  'file.readFile': async (path, encoding, isAbsolutePath) => {
    try {
      const bytes = await (isAbsolutePath ? readOutsideFile(path) : readLibraryFile(path))
      return bytes && encoding ? bytes.toString(encoding as BufferEncoding) : bytes
    } catch (error) {
      appLogger.error('Error reading file:', error)
      throw error
    }
  },
  'read-file-documents': (documents) => Promise.all(documents.map(readText)),

  'file.deleteFile': (path) => rm(requireAbsolute(path), { force: true }), // Throws for a folder.
  'file.deleteFolder': async (path) => {
    const libraries = (await readWorkspaces()).map((workspace) => workspace.path)
    await eraseFolder(requireAbsolute(path), libraries)
  },
} satisfies Handlers

/** The only list of a library that is read by its name. */
const QUESTIONS = 'questions.json'

const readOutsideFile = async (path: string) => readBytes(path && (await requireOutsideFile(path)))

async function readLibraryFile(path: string, workspaceId?: string): Promise<Buffer | null> {
  const library = getLibraryPath(workspaceId)
  const read = (file: string) => readInLibrary(library, () => readBytes(file))
  if (path === QUESTIONS) return read(join(library, QUESTIONS))
  if (!path || !placeOf(path, workspaceId)) return null
  return read((await resolveWorkspaceFilePath(path, workspaceId)).path)
}

async function readBytes(path: string): Promise<Buffer | null> {
  if (!path) return null
  await settled(path)
  await requireNoLinkOutside(path)
  return readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error
    return null
  })
}

async function readText({ path, workspaceId }: DocumentPlace): Promise<string> {
  const pages = await loadDocuments(await resolveInputPath(path, workspaceId))
  return pages.map((page) => page.pageContent).join('\n')
}
