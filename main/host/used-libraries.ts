// Where a drive gets mounted, an empty folder stays when it is away. The host therefore notes which libraries hold lists:
// one that has lost them all is missing, and must not pass for a new one.
import { existsSync, readFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { resolveUserDataPath } from './paths'
import { ensureFolder, writeJson } from './store/json-file'

const storedPath = () => resolveUserDataPath('SivuData/workspace/used-libraries.json')

/** What the file holds; nobody else writes it. */
let known = { file: '', libraries: new Set<string>() }

export const isUsedLibrary = (library: string): boolean => usedLibraries().has(resolve(library))

export async function noteUsedLibrary(library: string): Promise<void> {
  if (isUsedLibrary(library)) return
  usedLibraries().add(resolve(library))
  await store()
}

/** For a library that was deleted, or whose folder is made anew. */
export async function forgetUsedLibrary(library: string): Promise<void> {
  if (usedLibraries().delete(resolve(library))) await store()
}

function usedLibraries(): Set<string> {
  const file = storedPath()
  if (known.file !== file) known = { file, libraries: readLibraries(file) }
  return known.libraries
}

/** A damaged file counts as empty: the next look at each library fills it again. */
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
