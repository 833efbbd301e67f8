// Writes the pictures of a project's scenes into its folder "assets".
import { readFile, stat, writeFile } from 'node:fs/promises'
import { extname, join, resolve } from 'node:path'
import { ensureFolder } from '../../host'
import { twoDigits } from '../text'

const IMAGE_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.webp', '.gif']

/** Returns the path relative to the project's folder. */
export async function writeProjectAsset(
  assetsPath: string,
  folder: string,
  name: string,
  bytes: Uint8Array,
): Promise<string> {
  await ensureFolder(join(assetsPath, folder))
  await writeFile(join(assetsPath, folder, name), bytes)
  return `assets/${folder}/${name}`
}

/** Returns undefined when the file doesn't exist. */
export async function copyManualImage(
  path: string,
  assetsPath: string,
  sceneIndex: number,
): Promise<string | undefined> {
  const source = resolve(path)
  const facts = await stat(source).catch(() => undefined)
  if (!path || !facts?.isFile()) return undefined
  const extension = extname(source).toLowerCase()
  const name = `manual-${twoDigits(sceneIndex + 1)}${IMAGE_EXTENSIONS.includes(extension) ? extension : '.png'}`
  return writeProjectAsset(assetsPath, 'manual-images', name, await readFile(source))
}
