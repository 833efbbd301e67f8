// Small operations on names, paths and whole folders. They are part of the host's public interface; except for
// `listFilesByExtension`, only tests call them so far.
import { cpSync, existsSync, mkdirSync, rmSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { extname, join, parse, sep } from 'node:path'
import { pathExists } from '../../host'

export function classifyHostString(text: string): 'ip' | 'url' | '' {
  if (/^\d{1,3}(\.\d{1,3}){3}$/.test(text)) return 'ip'
  return /^https?:\/\//.test(text) ? 'url' : ''
}

export const lastPathSegment = (path: string): string => path.slice(path.lastIndexOf(sep) + 1)

/** The file name without its last extension. */
export const fileBaseName = (path: string): string => parse(path).name

export async function assertPathExists(path: string, label: string): Promise<void> {
  if (!(await pathExists(path))) throw new Error(`${label} does not exist: ${path}`)
}

/** `extension` includes the dot, and its letter case counts. */
export const listFilesByExtension = async (folder: string, extension: string): Promise<string[]> =>
  (await readdir(folder)).filter((name) => extname(name) === extension)

/** Returns the first folder named "<id>@…", or "". The installed version is the `pluginDir` of the plugin's record. */
export async function findVersionedPluginDir(folder: string, pluginId: string): Promise<string> {
  const entries = await readdir(folder, { withFileTypes: true })
  const found = entries.find((entry) => entry.isDirectory() && entry.name.startsWith(`${pluginId}@`))
  return found ? join(folder, found.name) : ''
}

/** Blocks until it is done. The target's parent must exist. */
export function copyDirSync(source: string, target: string) {
  if (!existsSync(target)) mkdirSync(target)
  cpSync(source, target, { recursive: true })
}

/** Blocks until it is done. A path that comes from outside goes to `removeInside` instead. */
export const removeDirRecursive = (folder: string) => rmSync(folder, { recursive: true, force: true })

/** Removes a file or a folder. A path that comes from outside goes to `removeInside` instead. */
export const removePath = (path: string): Promise<void> => rm(path, { recursive: true, force: true })
