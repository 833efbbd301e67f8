// Lists and finds the documents of a workspace for the tools.
import { basename, isAbsolute, parse, resolve } from 'node:path'
import { textOf } from '../../../../base/values'
import type { LibraryFileRecord } from '../../../../bridge/records'
import { appLogger, foldName, inside, isStrictlyInside } from '../../../host'
import { type FileIndex, isDocumentIn, readFileIndexIn } from '../../../library'

export interface DocRef {
  fileId: string
  name: string
  classify: string
  ext: string
  /** The path relative to the library, with a leading separator. */
  path: string
  workspaceId?: string
  cTime: number
  mTime: number
  parseData?: unknown
}

export interface DocQuery {
  fileId: string
  fileName: string
}

const supportedDocClassify = new Set(['pdf', 'document', 'epub', 'md', 'text', 'json', 'link', 'media'])

const documentsOfIndex = new WeakMap<FileIndex, readonly DocRef[]>()

/** Returns the documents whose class can contain text. When the library's list can't be read, there are none. */
export async function loadWorkspaceDocs(workspacePath: string): Promise<readonly DocRef[]> {
  const index = await readFileIndexIn(workspacePath).catch((error): FileIndex => {
    appLogger.warn('[agent] The list of documents was not read:', error)
    return []
  })
  const documents =
    documentsOfIndex.get(index) ??
    index.map(toDocRef).filter(({ fileId, classify }) => fileId && supportedDocClassify.has(classify))
  documentsOfIndex.set(index, documents)
  return documents
}

export const toDocRef = (record: LibraryFileRecord): DocRef => ({
  fileId: textOf(record.fileId),
  name: textOf(record.name) || textOf(record.fileId),
  classify: textOf(record.classify).toLowerCase() || 'unknown',
  ext: textOf(record.ext).toLowerCase(),
  path: record.path,
  workspaceId: record.workspaceId,
  cTime: Number(record.cTime) || 0,
  mTime: Number(record.mTime) || 0,
  parseData: record.parseData,
})

/**
 * Finds a document by its id, then by its whole name, then by a part of its name. Models also pass a name as the id,
 * and a path as the name.
 */
export function findWorkspaceDoc(documents: readonly DocRef[], { fileId, fileName }: DocQuery) {
  const byId = documents.find((document) => document.fileId === fileId)
  if (byId) return byId
  const hints = [fileName, fileId]
    .map((text) => text.toLowerCase())
    .flatMap((text) => [text, basename(text), parse(text).name])
    .filter(Boolean)
  const find = (matches: (key: string, hint: string) => boolean) =>
    documents.find(({ name, ext }) =>
      [name.toLowerCase(), name.toLowerCase() + ext].some((key) => hints.some((hint) => matches(key, hint))),
    )
  return find((key, hint) => key === hint) ?? find((key, hint) => key.includes(hint))
}

/**
 * Returns the absolute path of a record's file, which may not exist, or undefined when it lies outside the workspace or is no
 * document.
 */
export async function resolveWorkspaceDocPath(record: { path: string }, workspacePath: string) {
  const path = toWorkspacePath(record.path, workspacePath)
  return path && (await isDocumentIn(workspacePath, path)) ? path : undefined
}

/** Accepts absolute paths too, because older records contain them. */
export function toWorkspacePath(stored: string, workspacePath: string): string | undefined {
  const path = stored.trim()
  const absolute = resolve(path)
  return isAbsolute(path) && isStrictlyInside(foldName(workspacePath), foldName(absolute))
    ? absolute
    : inside(workspacePath, path)
}

/** Returns whether an absolute path leads to the file of a record. */
export const isFileOf = (record: { path: string }, file: string, workspacePath: string): boolean =>
  foldName(toWorkspacePath(record.path, workspacePath) ?? '') === foldName(file)
