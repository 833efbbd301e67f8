// Finds the created file in a plugin's result, and adds it to the library.
import { resolve } from 'node:path'
import { isRecord, messageOf, textOf } from '../../../../base/values'
import { pathExists } from '../../../host'
import { importGeneratedFileToWorkspace, registerGeneratedWorkspaceFile } from '../generated/generated-files'
import type { GeneratedFileResult } from '../generated/record'
import type { ToolContext } from '../tool'

const FILE_MEMBERS = ['path', 'filePath', 'localPath', 'outputPath', 'targetPath']
const COVER_MEMBERS = ['thumbnail', 'cover', 'coverPath', 'thumbnailPath', 'imagePath']

/** A failed import is only reported. The call itself has succeeded, and the reply says where the file lies. */
interface ImportReport {
  autoImported: GeneratedFileResult | null
  autoImportError?: string
}

interface RegistrationReport {
  workspaceFile: GeneratedFileResult | null
  workspaceFileError?: string
}

export const NOT_IMPORTED: ImportReport = { autoImported: null }
export const NOT_REGISTERED: RegistrationReport = { workspaceFile: null }

export const findResultFile = (result: unknown) => firstExisting(candidatesOf(result, FILE_MEMBERS, true))

export const findResultCover = (result: unknown) => firstExisting(candidatesOf(result, COVER_MEMBERS, false))

/** Copies a download into the library. */
export async function importResult(
  result: unknown,
  fileName: string,
  context: ToolContext,
): Promise<ImportReport> {
  const sourcePath = await findResultFile(result)
  if (!sourcePath) return NOT_IMPORTED
  try {
    const request = { sourcePath, fileName, coverSourcePath: await findResultCover(result) }
    return { autoImported: await importGeneratedFileToWorkspace(request, context) }
  } catch (error) {
    return { autoImported: null, autoImportError: messageOf(error) }
  }
}

/** Lists the file where it lies. `outputPath` is where the plugin was asked to write. */
export async function registerResult(
  result: unknown,
  { outputPath, fileName }: { outputPath?: string; fileName?: string },
  context: ToolContext,
): Promise<RegistrationReport> {
  const sourcePath = (await findResultFile(result)) ?? outputPath
  if (!sourcePath) return NOT_REGISTERED
  try {
    return { workspaceFile: await registerGeneratedWorkspaceFile({ sourcePath, fileName }, context) }
  } catch (error) {
    return { workspaceFile: null, workspaceFileError: messageOf(error) }
  }
}

/** In a list, the last entry is preferred. */
function candidatesOf(result: unknown, members: string[], takesBareText: boolean): unknown[] {
  const within = (inner: unknown) => candidatesOf(inner, members, takesBareText)
  if (Array.isArray(result)) return result.toReversed().flatMap(within)
  if (!isRecord(result)) return takesBareText ? [result] : []
  return [...members.map((member) => result[member]), ...within(result.result), ...within(result.data)]
}

async function firstExisting(candidates: unknown[]): Promise<string | undefined> {
  for (const candidate of candidates) {
    const path = typeof candidate === 'string' && textOf(candidate)
    if (path && (await pathExists(path))) return resolve(path)
  }
}
