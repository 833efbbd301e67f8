// The folder of one skill: its name, its files, and the queue for changing it.
import type { Stats } from 'node:fs'
import { readdir, realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { JobLimit } from '../../../base/job-limit'
import { isStrictlyInside } from '../../host'

/**
 * Installing, deleting and materialising skills run one after the other, so that none of them sees a half-written
 * folder.
 */
export const skillFolderQueue = new JobLimit(1)

export interface SkillEntry {
  /** The path relative to the skill's folder. */
  name: string
  realPath: string
  stats: Stats
}

/** Returns "" when no usable name is left. */
export function sanitizeFolderName(text: string): string {
  const name = text.replace(/[^\p{L}\p{M}\p{N}_.]+/gu, '-').replace(/^-|-$/g, '')
  return name === '.' || name === '..' ? '' : name
}

/**
 * Returns all files and folders, each folder before its content. Links are followed, except those that are broken, lead
 * out of the skill or lead back to a folder above them.
 */
export async function listSkillEntries(folder: string): Promise<SkillEntry[]> {
  const root = await realpath(folder)

  async function list(parent: string, parentName: string, ancestors: string[]): Promise<SkillEntry[]> {
    const children = await readdir(parent, { withFileTypes: true })
    const lists = children.map(async (child) => {
      const path = join(parent, child.name)
      const realPath = child.isSymbolicLink() ? await realpath(path).catch(() => undefined) : path
      if (!realPath || !isStrictlyInside(root, realPath) || ancestors.includes(realPath)) return []
      const entry = { name: join(parentName, child.name), realPath, stats: await stat(realPath) }
      if (!entry.stats.isDirectory()) return entry.stats.isFile() ? [entry] : []
      return [entry, ...(await list(realPath, entry.name, [...ancestors, realPath]))]
    })
    return (await Promise.all(lists)).flat()
  }

  return list(root, '', [])
}
