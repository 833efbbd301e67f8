// Large lists that are read often stay parsed for a while. From outside this is no cache: each reading compares the
// file, so that a change by anybody is seen at once.
import { stat } from 'node:fs/promises'
import { loadJson, settled, updateJson } from './json-file'

interface Kept {
  /** What tells this state of the file from any other. */
  stamp: string
  value: Promise<unknown>
  timer: NodeJS.Timeout
}

/** A hundred thousand documents take some 300 MB: too much to hold on to when nobody asks any more. */
const KEPT_MS = 5 * 60 * 1000

const kept = new Map<string, Kept>()

/** Readers share the answer: it is never to be changed. */
export async function readKeptJson<T>(path: string, fallback: T): Promise<T> {
  await settled(path)
  return loadKept(path, fallback)
}

/** `change` returns a new value and leaves the one that it is given as it is. */
export const updateKeptJson = <T>(
  path: string,
  fallback: T,
  change: (value: T) => T | Promise<T>,
): Promise<T> => updateJson(path, fallback, change, 0, loadKept)

async function loadKept<T>(path: string, fallback: T): Promise<T> {
  const stamp = await stampOf(path)
  if (!stamp) return fallback
  const known = kept.get(path)
  const value = known?.stamp === stamp ? (known.value as Promise<T>) : loadJson(path, fallback)
  clearTimeout(known?.timer)
  const timer = setTimeout(() => kept.delete(path), KEPT_MS).unref()
  kept.set(path, { stamp, value, timer })
  value.catch(() => kept.delete(path))
  return value
}

async function stampOf(path: string): Promise<string | undefined> {
  const facts = await stat(path, { bigint: true }).catch(() => undefined)
  return facts && `${facts.ino} ${facts.mtimeNs} ${facts.size}`
}
