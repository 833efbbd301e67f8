// The one place that decides which files outside the libraries may be read. Records name such files, and any record may
// come from a stranger: with an added or shared library, a backup or a package. So the only files that count are those
// that the user has chosen on this computer, and what was made from them.
import { isAbsolute, resolve } from 'node:path'
import { difference, uniq } from 'es-toolkit'
import { CodedError } from '../../../base/errors/coded-error'
import {
  getAppPaths,
  type Handlers,
  isStrictlyInside,
  loadUnlessDamaged,
  reallyLiesIn,
  resolveUserDataPath,
  settled,
  updateJson,
} from '../../host'

/** Each attachment of a chat and each file of a task counts, so this is some megabytes at most. */
const MAX_FILES = 20_000

/** In no backup, since the same paths lead to other files on another computer. */
const listPath = () => resolveUserDataPath('attached-files.json')

export const outsideFileRequests = { 'file.rememberOutsideFiles': rememberOutsideFiles } satisfies Handlers

/** From now on these files may be read, also after a restart. */
export async function rememberOutsideFiles(paths: string[]): Promise<void> {
  const files = paths.filter(isAbsolute).map((path) => resolve(path))
  if (!files.length) return
  const add = (known: string[]) => [...difference(known, files), ...uniq(files)].slice(-MAX_FILES)
  await updateJson<string[]>(listPath(), [], add, 0, loadUnlessDamaged)
}

/** Returns the path to read, which is the one that was checked. Throws when this file may not be read. */
export async function requireOutsideFile(path: string): Promise<string> {
  const file = await findOutsideFile(path)
  if (!file) throw new CodedError('fileNotChosen', { path })
  return file
}

/** Like `requireOutsideFile`, but returns undefined instead of throwing. */
export async function findOutsideFile(path: string): Promise<string | undefined> {
  if (!isAbsolute(path)) return undefined
  const file = resolve(path)
  const missing = takingOver
  const isKnown = async () => (await isOwnFile(file)) || (await chosenFiles()).has(file)
  if (await isKnown()) return file
  await missing // On a slow drive this can take minutes, so only files that would be refused wait for it.
  return missing && (await isKnown()) ? file : undefined
}

/** For the display only: returns a function that guesses, without a look at the disk, whether a file may be read. */
export async function outsideFileTest(): Promise<(path: string) => boolean> {
  if (takingOver) return () => true // The list isn't complete yet.
  const [chosen, own] = [await chosenFiles(), getAppPaths().temp.path]
  return (path) => isAbsolute(path) && (chosen.has(resolve(path)) || isStrictlyInside(own, path))
}

async function chosenFiles(): Promise<Set<string>> {
  await settled(listPath())
  return new Set(await loadUnlessDamaged<string[]>(listPath(), []))
}

let takingOver: Promise<unknown> | undefined

/** Nothing is refused before this is done. */
export function waitForEarlierFiles(taking: Promise<void>) {
  takingOver = taking.finally(() => {
    takingOver = undefined
  })
}

/** Pasted pictures, recordings and converted files lie in folders of ours, together with nothing else. */
async function isOwnFile(file: string): Promise<boolean> {
  // The disk is asked last: a path can name the computer of a stranger, who would notice.
  const folder = [getAppPaths().temp.path, voiceFolder()].find((one) => isStrictlyInside(one, file))
  return folder !== undefined && reallyLiesIn(folder, file)
}

export const voiceFolder = () => resolveUserDataPath('SivuData/tts/voice-assets')
