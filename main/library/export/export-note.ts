// Markdown for people and programs elsewhere: an archive of the text and the pictures in it.
import { createWriteStream } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import yazl from 'yazl'
import { messageOf } from '../../../base/values'
import type { ExportResult } from '../../../bridge/records'
import { appLogger, entryOf, pathExists, placeFile, type RequestGroup } from '../../host'
import type { Dialogs } from '../../platform'
import { getLibraryPath, resolveInputPath } from '../disk/files'
import { sanitizeFileName } from '../disk/host-files'

interface MarkdownZip {
  markdown: string
  title: string
  extension: string
  /** Absolute, and resolved before the dialog: another workspace may be current after it. Empty for none. */
  pictureFolder: string
  /** All pictures of the folder without it. */
  pictures?: string[]
}

/**
 * The two requests differ in what an empty list of pictures means: a note then leaves without
 * pictures, a bundle with all of its folder.
 */
export const exportNoteRequests: RequestGroup = ({ platform: { dialogs } }) => ({
  'file.exportNoteWithImages': async (markdown, noteId, title, pictures) => {
    try {
      // `noteId` comes from the caller, so it is turned into an entry of the folder "note" instead
      // of being joined unchecked. It stands inside the `try`, so a refused id becomes a failed
      // reply.
      const pictureFolder = entryOf(join(getLibraryPath(), 'note'), noteId)
      return await saveMarkdownZip(dialogs, { markdown, title, extension: 'md', pictureFolder, pictures })
    } catch (error) {
      return { success: false, message: `Failed to export note: ${messageOf(error)}` }
    }
  },

  'file.exportMarkdownBundle': async (bundle) => {
    const {
      markdown,
      fileName,
      documentExtension = '',
      usedImages,
      imageDirectory = '',
      workspaceId,
    } = bundle
    try {
      // The extension loses all but letters, digits and underscores, so ".markdown" becomes
      // "markdown", and an empty one becomes "md".
      return await saveMarkdownZip(dialogs, {
        markdown,
        title: fileName,
        extension: documentExtension.replace(/\W/g, '') || 'md',
        pictureFolder: resolveInputPath(imageDirectory, workspaceId),
        pictures: usedImages?.length ? usedImages : undefined,
      })
    } catch (error) {
      appLogger.error('导出 Markdown ZIP 文件失败:', error)
      return { success: false, message: `export fail: ${messageOf(error)}` }
    }
  },
})

/**
 * Asks for the target, then packs the text and the wanted pictures. Returns a reply when the
 * dialog is dismissed, and throws when reading or writing fails.
 */
async function saveMarkdownZip(dialogs: Dialogs, contents: MarkdownZip): Promise<ExportResult> {
  const { markdown, title, extension, pictureFolder, pictures } = contents
  const name = sanitizeFileName(title)
  const filePath = await dialogs.save({
    ...{ title: 'Export Markdown as ZIP', defaultPath: `${name}.zip` },
    filters: [{ name: 'ZIP Files', extensions: ['zip'] }],
  })
  if (!filePath) return { success: false, canceled: true, message: 'Export cancelled' }
  const zip = new yazl.ZipFile()
  // An error of a file that is being packed is reported on `zip`, not on its stream. Passing it on
  // makes the pipeline below reject, which would otherwise wait for an end that never comes.
  zip.on('error', (error) => (zip.outputStream as PassThrough).destroy(error))
  zip.addBuffer(Buffer.from(markdown), `${name}.${extension}`)
  // Undefined stands for all pictures, while an empty set stands for none. The set also drops
  // duplicates.
  const wanted = pictures && new Set(pictures.map((picture) => basename(picture)))
  // The names come from the folder, and the list merely filters them. A picture that is listed but
  // gone is therefore skipped without an error, and no path can lead elsewhere.
  const files = (await pathExists(pictureFolder)) ? await readdir(pictureFolder, { withFileTypes: true }) : []
  for (const file of files) {
    // A link isn't a file to `isFile`, so links are left out, as folders are.
    if (file.isFile() && (!wanted || wanted.has(file.name)))
      zip.addFile(join(pictureFolder, file.name), `images/${file.name}`, { compress: false })
  }
  // No entry can be added after this, and without it the stream wouldn't end.
  zip.end()
  await placeFile(filePath, (beside) => pipeline(zip.outputStream, createWriteStream(beside)))
  return { success: true, filePath }
}
