// A note for people and programs elsewhere: an archive of its Markdown and the pictures in it.
import { createWriteStream } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import yazl from 'yazl'
import { entryOf, pathExists, placeFile, type RequestGroup } from '../../host'
import { getLibraryPath } from '../disk/files'
import { sanitizeFileName } from '../disk/host-files'

export const exportNoteRequests: RequestGroup = ({ platform: { dialogs } }) => ({
  'file.exportNoteWithImages': async (markdown, noteId, title, images) => {
    try {
      const pictures = entryOf(join(getLibraryPath(), 'note'), noteId) // before another workspace may be current
      const name = sanitizeFileName(title)
      const filePath = await dialogs.save({
        ...{ title: 'Export Markdown as ZIP', defaultPath: `${name}.zip` },
        filters: [{ name: 'ZIP Files', extensions: ['zip'] }],
      })
      if (!filePath) return { success: false, canceled: true, message: 'Export cancelled' }
      const zip = new yazl.ZipFile()
      zip.on('error', (error) => (zip.outputStream as PassThrough).destroy(error))
      zip.addBuffer(Buffer.from(markdown), `${name}.md`)
      const wanted = new Set(images.map((image) => basename(image)))
      const hasPictures = await pathExists(pictures)
      const files = hasPictures ? await readdir(pictures, { withFileTypes: true }) : []
      for (const file of files) {
        if (file.isFile() && wanted.has(file.name))
          zip.addFile(join(pictures, file.name), `images/${file.name}`, { compress: false })
      }
      zip.end()
      await placeFile(filePath, (beside) => pipeline(zip.outputStream, createWriteStream(beside)))
      return { success: true, filePath }
    } catch (error) {
      return { success: false, message: `Failed to export note: ${(error as Error).message}` }
    }
  },
})
