// The folder of pictures that the whole application shares.
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { ensureFolder, getAppPaths, type Handlers } from '../../host'
import { copyFileWithProgress } from '../disk/host-files'

export const imageLibraryRequests = {
  'add-image-to-library': addImage,
  'get-image-library': listImages,
} satisfies Handlers

async function addImage(source: string) {
  // The extension must be in lower case. A refusal is an answer with a message, not an error.
  if (!/\.(png|jpg|jpeg)$/.test(source)) return { success: false, message: 'file is not an image' }
  const folder = getAppPaths().imageLibrary.path
  await ensureFolder(folder)
  // Only the last part of the path counts: /x/a.png and /y/a.png share one place, and the later
  // one replaces the earlier.
  const path = join(folder, basename(source))
  await copyFileWithProgress(source, path, { overwrite: true })
  return { success: true, path }
}

/**
 * Rejects with ENOENT until the first picture is added, because only addImage creates the folder.
 */
async function listImages(): Promise<string[]> {
  const folder = getAppPaths().imageLibrary.path
  const names = await readdir(folder)
  // Incomplete copies have a name that begins with a dot.
  return names.filter((name) => !name.startsWith('.')).map((name) => join(folder, name))
}
