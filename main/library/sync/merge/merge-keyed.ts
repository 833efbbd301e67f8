// The three-way merge of short lists whose entries are known by keys, such as the blocks of a text.

/** Both sides descend from `base`, which is empty when it isn't known. */
export interface KeyedVersions<T> {
  base: ReadonlyMap<string, T>
  local: ReadonlyMap<string, T>
  remote: ReadonlyMap<string, T>
}

interface Comparison<T> {
  isSame(one: T, other: T): boolean
  /** Returns what stands for an entry that both sides have changed. */
  resolve(local: T, remote: T, base: T | undefined): T[]
}

/** Has the order of the local list. An entry stays when one side has removed it, but the other has changed it. */
export function mergeKeyed<T>(versions: KeyedVersions<T>, { isSame, resolve }: Comparison<T>): T[] {
  const { base, local, remote } = versions
  return mergeOrder(local.keys(), remote.keys()).flatMap((key) => {
    const [before, here, there] = [base.get(key), local.get(key), remote.get(key)]
    if (!here || !there) {
      const left = here ?? there
      return !left || (before && isSame(left, before)) ? [] : [left]
    }
    if (isSame(here, there) || (before && isSame(there, before))) return [here]
    return before && isSame(here, before) ? [there] : resolve(here, there, before)
  })
}

/**
 * Returns the keys of both lists in the order of the leading one. Keys that only the other list has follow the same
 * neighbour as there.
 */
export function mergeOrder(leading: Iterable<string>, following: Iterable<string>): string[] {
  const leaders = new Set(leading)
  const insertions = new Map<string | undefined, string[]>()
  let neighbour: string | undefined
  for (const key of following) {
    const inserted = insertions.get(neighbour)
    if (leaders.has(key)) neighbour = key
    else if (inserted) inserted.push(key)
    else insertions.set(neighbour, [key])
  }
  return [undefined, ...leaders].flatMap((key) => [
    ...(key === undefined ? [] : [key]),
    ...(insertions.get(key) ?? []),
  ])
}
