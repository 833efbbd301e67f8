// Merges what the window stores with what another host or program has stored meanwhile. Both versions descend from
// `base`: what only one side has added, changed or removed is taken from that side.
import { isEqual } from 'es-toolkit'
import { isRecord } from '../../../base/values'
import { inSlices } from '../../host'
import { isSame, keyedRecords, MACHINE_FIELDS } from '../sync/merge/digests'
import { contentNameOf, type ListLayout, layoutOf } from '../sync/merge/layout'
import { mergeOrder } from '../sync/merge/merge-keyed'
import { createStrategy, type MergeStrategy, mergeTags } from '../sync/merge/strategies'

/** Each version is parsed JSON, or undefined for a missing file. */
export interface Versions {
  base: unknown
  own: unknown
  disk: unknown
}

interface Merged {
  content: unknown
  /** The dropped versions of values that both sides have changed. */
  lost: unknown[]
}

/** A document that one side has only opened is still removed when the other side has deleted it. */
const READING_FIELDS = ['readTime']

/** `path` is relative to the library. The returned content is `own` itself when the other side adds nothing to it. */
export async function mergeContents(path: string, versions: Versions): Promise<Merged> {
  const { base, own, disk } = versions
  const strategy = createStrategy('newer', contentNameOf(path))
  const layout = layoutOf(path, [own, disk])
  if (layout.kind === 'list' && Array.isArray(own) && Array.isArray(disk))
    return mergeLists(Array.isArray(base) ? base : [], own, disk, layout, strategy)
  const lost: unknown[] = []
  return { content: mergeValues(versions, strategy, lost), lost }
}

async function mergeLists(
  base: unknown[],
  own: unknown[],
  disk: unknown[],
  { key, byField }: ListLayout,
  strategy: MergeStrategy,
): Promise<Merged> {
  const [before, ours, theirs] = [base, own, disk].map((list) => new Map(keyedRecords(list, key))) as [
    Records,
    Records,
    Records,
  ]
  const lost: unknown[] = []
  const merged: Records = new Map()
  for await (const id of inSlices(keysInOrder(before, ours, theirs), 500)) {
    const versions = { base: before.get(id), own: ours.get(id), disk: theirs.get(id) }
    if (!ours.has(id) || !theirs.has(id)) {
      const left = versions.own ?? versions.disk
      const isAdded = !before.has(id)
      const isChanged = !isAdded && !isSame(withoutReading(left), withoutReading(versions.base))
      // A changed document or folder stays deleted: it is in the trash by now, or its files are gone.
      if (isAdded || (isChanged && !byField)) merged.set(id, left)
      else if (isChanged) lost.push(left)
    } else {
      merged.set(id, byField ? mergeFields(versions, strategy, lost) : mergeValues(versions, strategy, lost))
    }
  }
  const content = [...merged.values()]
  const isOwn = content.length === own.length && content.every((record, index) => record === own[index])
  return { content: isOwn ? own : content, lost }
}

type Records = Map<string, unknown>

/** Keeps the order of the side that has changed it. */
function keysInOrder(before: Records, ours: Records, theirs: Records): string[] {
  const isOrderKept = isEqual([...before.keys()], [...ours.keys()])
  return isOrderKept ? mergeOrder(theirs.keys(), ours.keys()) : mergeOrder(ours.keys(), theirs.keys())
}

function mergeValues({ base, own, disk }: Versions, strategy: MergeStrategy, lost: unknown[]): unknown {
  if (isSame(own, disk) || isSame(disk, base)) return own
  if (isSame(own, base)) return disk
  return strategy.resolve(own, disk, base, lost)
}

function mergeFields(versions: Versions, strategy: MergeStrategy, lost: unknown[]): unknown {
  const { base = {}, own, disk } = versions
  if (isSame(own, disk) || isSame(disk, base)) return own
  if (!isRecord(base) || !isRecord(own) || !isRecord(disk)) return mergeValues(versions, strategy, lost)
  const lostFields: unknown[] = []
  const merged = Object.keys({ ...own, ...disk }).flatMap((field) => {
    if (MACHINE_FIELDS.includes(field)) return [[field, own[field]]]
    const fields = { base: base[field], own: own[field], disk: disk[field] }
    const fieldStrategy = field === 'tags' ? { ...strategy, resolve: mergeTags } : strategy
    const value = mergeValues(fields, fieldStrategy, READING_FIELDS.includes(field) ? [] : lostFields)
    return value === undefined ? [] : [[field, value]]
  })
  if (lostFields.length) lost.push(disk)
  return Object.fromEntries(merged)
}

function withoutReading(record: unknown): unknown {
  if (!isRecord(record)) return record
  return Object.fromEntries(Object.entries(record).filter(([field]) => !READING_FIELDS.includes(field)))
}
