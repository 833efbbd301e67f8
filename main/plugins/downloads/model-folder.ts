// Manages the folder of the speech-recognition models, which contains their files without subfolders.
import { readdir, rename, rm, rmdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { textOf } from '../../../base/values'
import { ensureFolder, getAppPaths, isPlainName, pathExists, readSetting, removeInside } from '../../host'
import { copyFileWithProgress } from '../../library'
import { PARTIAL_SUFFIX } from './transfer'

/** Returns the folder from the settings, which may not exist yet. */
export function getWhisperModelPath(): string {
  const chosen = readSetting('whisper')?.path
  return chosen && textOf(chosen) ? resolve(chosen) : getWhisperDefaultPath()
}

export const getWhisperDefaultPath = (): string => join(getAppPaths().model.path, 'whisper')

/** Moves the files only. The caller stores the new folder in the settings. */
export async function moveModels(targetFolder: string): Promise<{ message: string; movedCount: number }> {
  if (!textOf(targetFolder)) throw new Error('No target folder specified')
  const [source, target] = [getWhisperModelPath(), resolve(targetFolder)]
  await ensureFolder(target)
  if (!(await pathExists(source))) return { message: 'Model directory not found', movedCount: 0 }
  const entries = await readdir(source, { withFileTypes: true })
  if (entries.length === 0) return { message: 'Model directory is empty', movedCount: 0 }

  let movedCount = 0
  for (const { name } of entries.filter((entry) => entry.isFile() && !entry.name.endsWith(PARTIAL_SUFFIX))) {
    if (await pathExists(join(target, name))) continue
    await moveFile(join(source, name), join(target, name))
    movedCount++
  }
  await rmdir(source).catch(() => {}) // `rmdir` fails when the folder still contains other files.
  return { message: `Moved ${movedCount} model files to new path`, movedCount }
}

/** Returns false when there is no such file. */
export async function deleteModel(name: string): Promise<boolean> {
  const folder = getWhisperModelPath()
  if (!isPlainName(name) || !(await pathExists(join(folder, name)))) return false
  await removeInside(folder, name)
  return true
}

async function moveFile(source: string, target: string): Promise<void> {
  try {
    await rename(source, target)
  } catch (error) {
    const isOtherDisk = (error as NodeJS.ErrnoException).code === 'EXDEV'
    if (!isOtherDisk) throw error
    await copyFileWithProgress(source, target, { overwrite: true })
    await rm(source)
  }
}
