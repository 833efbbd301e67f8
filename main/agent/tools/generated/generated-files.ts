// Turns a file into a document of the library: by copying it, by writing it, or by listing it where it lies.
import { chmod, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, extname, join, relative, resolve } from 'node:path'
import { textOf } from '../../../../base/values'
import { createUuid, pathExists, placeFile, realPathOf } from '../../../host'
import {
  classifyExtension,
  copyFileWithProgress,
  METADATA,
  makeDocumentFolder,
  readFileIndexIn,
  requireLibraryFolder,
  toLibraryRelative,
} from '../../../library'
import { requireText } from '../inputs'
import { isFileIn, isFolderInUse, isReservedPath, requirePlainName } from '../paths'
import type { ToolContext } from '../tool'
import { extensionOf, normalizeTargetFileName, targetNameFor } from './file-names'
import { type GeneratedFileResult, listDocument } from './record'

export interface GeneratedFile {
  /** An absolute path. */
  sourcePath: string
  /** The name in the record. The stored file keeps the source's extension. */
  fileName?: string
  folderId?: string
  coverSourcePath?: string
}

export interface NewFile {
  fileName: string
  extension?: string
  folderId?: string
  content?: unknown
  contentBase64?: string
}

export async function importGeneratedFileToWorkspace(request: GeneratedFile, context: ToolContext) {
  const { sourcePath } = request
  if (!(await stat(sourcePath)).isFile()) throw new Error('doc.import currently supports files only')
  return inNewFolder(extensionOf(sourcePath), context, async (fileId, targetPath) => {
    await copyFileWithProgress(sourcePath, targetPath)
    await chmod(targetPath, 0o644) // The source may be read-only.
    const fileName = targetNameFor(sourcePath, request.fileName)
    return listDocument({ ...request, fileId, targetPath, fileName }, context)
  })
}

export async function createGeneratedFileInWorkspace(request: NewFile, context: ToolContext) {
  const wanted = textOf(request.extension).toLowerCase().replace(/^\./, '')
  const extension = wanted ? `.${requirePlainName(wanted)}` : '.txt'
  const fileName = normalizeTargetFileName(requireText(request.fileName, 'fileName'), 'untitled', extension)
  const base64 = textOf(request.contentBase64).replace(/^data:[^,]*;base64,/i, '')
  const content = base64 ? Buffer.from(base64, 'base64') : contentToText(request.content)
  const result = await inNewFolder(extensionOf(fileName), context, async (fileId, path) => {
    await placeFile(path, (beside) => writeFile(beside, content))
    return listDocument(
      { fileId, sourcePath: path, targetPath: path, fileName, folderId: request.folderId },
      context,
    )
  })
  return { ...result, contentMode: base64 ? 'base64' : 'text' }
}

/** Returns null when the path is not a file inside the workspace, or belongs to the library itself. */
export async function registerGeneratedWorkspaceFile(
  request: GeneratedFile,
  context: ToolContext,
): Promise<GeneratedFileResult | null> {
  const library = resolve(context.workspacePath)
  if (!(await isFileIn(library, request.sourcePath))) return null
  const path = join(library, relative(await realPathOf(library), await realPathOf(request.sourcePath)))
  const recordPath = toLibraryRelative(library, path)
  const existing = (await readFileIndexIn(library)).find((record) => record.path.trim() === recordPath)
  if (!existing && (await isShared(dirname(path), library, context)))
    return importGeneratedFileToWorkspace(request, context)
  if (!existing && (await isReservedPath(path, context))) return null
  const fileName = targetNameFor(path, request.fileName || (existing && existing.name + extname(path)))
  const fileId = textOf(existing?.fileId) || createUuid()
  return listDocument({ ...request, fileId, sourcePath: path, targetPath: path, fileName, existing }, context)
}

/**
 * Outside the library's root, the side files of all documents have the same names, so two documents can't share a
 * folder. That includes a document in the trash, whose side files are still there.
 */
async function isShared(folder: string, library: string, context: ToolContext): Promise<boolean> {
  return folder !== library && ((await isFolderInUse(folder, context)) || pathExists(join(folder, METADATA)))
}

/** Deletes the new folder again when `fill` fails. */
async function inNewFolder(
  extension: string,
  { workspacePath }: ToolContext,
  fill: (fileId: string, path: string) => Promise<GeneratedFileResult>,
): Promise<GeneratedFileResult> {
  await requireLibraryFolder(workspacePath)
  const fileId = createUuid()
  const { folder } = await makeDocumentFolder(workspacePath, classifyExtension(extension), fileId)
  try {
    return await fill(fileId, join(folder, fileId + extension))
  } catch (error) {
    await rm(folder, { recursive: true, force: true })
    throw error
  }
}

function contentToText(content: unknown): string {
  if (content === undefined || content === null) return ''
  return typeof content === 'object' ? JSON.stringify(content, null, 2) : String(content)
}
