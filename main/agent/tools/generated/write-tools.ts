// The tools that add files to the library, or copy them to a folder.
import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { z } from 'zod'
import { textOf } from '../../../../base/values'
import { ensureFolder, pathExists, reallyLiesIn } from '../../../host'
import { copyFileWithProgress, requireLibraryFolder } from '../../../library'
import { withFailureReply } from '../failure-reply'
import { optionalFlag, optionalText } from '../inputs'
import { readablePath, writablePath } from '../paths'
import { defineTool, type ToolContext } from '../tool'
import { resolveToolWorkspace } from '../workspace'
import { ensureUniqueFilePath, targetNameFor } from './file-names'
import { createGeneratedFileInWorkspace, importGeneratedFileToWorkspace } from './generated-files'

/**
 * One message covers a blank path and a missing file.
 */
const SOURCE_NOT_FOUND = 'sourcePath not found or outside workspace for relative path'

export const docCreate = defineTool({
  name: 'doc.create',
  description:
    'Create a brand-new workspace file from provided content and register it in the workspace file list.',
  input: {
    fileName: z.string(),
    extension: optionalText,
    content: z.unknown().optional(),
    contentBase64: optionalText,
    folderId: optionalText,
  },
  run: (input, context) =>
    withFailureReply('Failed to create workspace file', async () => {
      // A blank `fileName` or a path that isn't allowed throws in here, and `withFailureReply`
      // turns that into a reply with `success: false`.
      const created = await createGeneratedFileInWorkspace(input, context)
      return { success: true, action: 'created', ...(await resolveToolWorkspace(context)), ...created }
    }),
})

export const docImport = defineTool({
  name: 'doc.import',
  description: 'Import a generated file into workspace file list with metadata + content cache.',
  input: { sourcePath: z.string(), fileName: optionalText, folderId: optionalText },
  // `input.sourcePath` remains the path as the model gave it, while the `sourcePath` below is the
  // resolved one. The refusal repeats the given one.
  run: ({ fileName, folderId, ...input }, context) =>
    withFailureReply('Failed to import generated file', async () => {
      const sourcePath = await resolveSourceFilePath(input.sourcePath, context)
      if (!sourcePath) return refusal(SOURCE_NOT_FOUND, input.sourcePath)
      const imported = await importGeneratedFileToWorkspace({ sourcePath, fileName, folderId }, context)
      return { success: true, action: 'imported', ...(await resolveToolWorkspace(context)), ...imported }
    }),
})

/**
 * Both ways share the check of the source. "workspace" makes a listed document with side files,
 * while "folder" makes a plain copy without a record or a push, so `folderId` has no effect there.
 */
export const docStore = defineTool({
  name: 'doc.store',
  description:
    'Store a generated file. saveTo=workspace reuses doc.import pipeline (metadata + content cache + file.json); saveTo=folder copies into target folder.',
  input: {
    sourcePath: z.string(),
    saveTo: z.enum(['workspace', 'folder']).optional(),
    targetDir: optionalText,
    fileName: optionalText,
    folderId: optionalText,
    overwrite: optionalFlag,
  },
  run: ({ saveTo = 'workspace', fileName, folderId, ...input }, context) =>
    withFailureReply('Failed to store generated file', async () => {
      const sourcePath = await resolveSourceFilePath(input.sourcePath, context)
      if (!sourcePath) return refusal(SOURCE_NOT_FOUND, input.sourcePath)
      // The import has the same check, but its message names `doc.import`. Checking here gives the
      // right tool name and also covers the copy to a folder.
      if (!(await stat(sourcePath)).isFile())
        return refusal('doc.store currently supports files only', sourcePath)
      if (saveTo === 'folder') {
        // The copy keeps the source's extension if the requested name has none: "b" for "a.md"
        // becomes "b.md".
        const copy = await copyToFolder(sourcePath, targetNameFor(sourcePath, fileName), input, context)
        return { success: true, action: 'copied', saveTo, sourcePath, ...copy }
      }
      const stored = await importGeneratedFileToWorkspace({ sourcePath, fileName, folderId }, context)
      return { success: true, action: 'stored', saveTo, ...(await resolveToolWorkspace(context)), ...stored }
    }),
})

/**
 * Returns undefined when the file doesn't exist. The path rule is applied first, so that no reply reveals which files
 * exist elsewhere.
 */
async function resolveSourceFilePath(value: string, context: ToolContext): Promise<string | undefined> {
  if (!value.trim()) return undefined
  const path = await readablePath(value, context)
  return (await pathExists(path)) ? path : undefined
}

/**
 * An expected failure is returned and not thrown, so that the reply can include the path.
 */
const refusal = (message: string, sourcePath: string) => ({ success: false, error: { message }, sourcePath })

/**
 * Settles the target completely before it creates anything, so a refused path leaves no empty
 * folder behind.
 */
async function copyToFolder(
  source: string,
  name: string,
  { targetDir, overwrite }: { targetDir?: string; overwrite?: boolean },
  context: ToolContext,
) {
  // A blank or missing `targetDir` means "exports" in the library.
  const folder = await writablePath(textOf(targetDir) || 'exports', context)
  const preferredPath = join(folder, name)
  // Outside the library `overwrite` is ignored, and a taken "b.md" leads to "b-1.md". The folder's
  // real location counts, so a link in the library that leads elsewhere doesn't qualify.
  const mayReplace = overwrite && (await reallyLiesIn(context.workspacePath, folder))
  // The path is checked again with its file name, because an allowed folder can contain files that
  // may not be written, such as the library's "file.json" or the side files of a document.
  const targetPath = await writablePath(
    mayReplace ? preferredPath : await ensureUniqueFilePath(preferredPath),
    context,
  )
  await requireLibraryFolder(context.workspacePath)
  await ensureFolder(folder)
  await copyFileWithProgress(source, targetPath, { overwrite: true })
  // Reports the name actually used, which can differ from the requested one when that was taken.
  return { targetPath, fileName: basename(targetPath), size: (await stat(targetPath)).size }
}
