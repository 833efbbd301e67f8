// Stores which libraries have held lists. An unmounted drive can leave an empty folder at its mount point, so a known
// library without any lists is treated as missing, not as new.
import { existsSync, readFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { resolveUserDataPath } from './paths'
import { ensureFolder, writeJson } from './store/json-file'

const storedPath = () => resolveUserDataPath('SivuData/workspace/used-libraries.json')

/** The cached content of the file, which only this module writes. */
let known = { file: '', libraries: new Set<string>() }

export const isUsedLibrary = (library: string): boolean => usedLibraries().has(resolve(library))

export async function noteUsedLibrary(library: string): Promise<void> {
  if (isUsedLibrary(library)) return
  usedLibraries().add(resolve(library))
  await store()
}

/** Call this when a library was deleted, or when its folder is created anew. */
export async function forgetUsedLibrary(library: string): Promise<void> {
  if (usedLibraries().delete(resolve(library))) await store()
}

function usedLibraries(): Set<string> {
  const file = storedPath()
  if (known.file !== file) known = { file, libraries: readLibraries(file) }
  return known.libraries
}

/** A damaged file counts as empty. Each library is added again when its lists are next read. */
function readLibraries(file: string): Set<string> {
  try {
    const stored: unknown = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : []
    return new Set(Array.isArray(stored) ? stored.filter((one) => typeof one === 'string') : [])
  } catch {
    return new Set()
  }
}

async function store() {
  await ensureFolder(dirname(storedPath()))
  await writeJson(storedPath(), [...usedLibraries()])
}
