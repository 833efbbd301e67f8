// The three-way merge of a JSON file. What only one side has changed since both last agreed is taken from that side;
// the strategy decides the rest. Lists become unions, so nothing is deleted but translations of replaced cues.
import { isRecord, listOf } from '../../../../base/values'
import { type Digests, fieldPart, ORDER, type Version, WHOLE } from './digests'
import type { Layout, ListLayout } from './layout'
import { type MergeStrategy, mergeTags, union } from './strategies'

export interface Sides {
  local: Version
  remote: Version
  /** What both sides last agreed on. */
  base: Digests
  /** An earlier version from the server. Its parts are used where they still have the digests of `base`. */
  agreed?: Version
}

/** Does not change its inputs. Returns undefined when neither side has content. */
export function mergeData(sides: Sides, layout: Layout, strategy: MergeStrategy): unknown {
  const [local, remote] = [sides.local.content, sides.remote.content]
  if (local === undefined || remote === undefined) return local ?? remote
  if (layout.kind === 'list') return mergeLists(sides, layout, strategy)
  if (layout.kind === 'settings' && isRecord(local) && isRecord(remote))
    return deepMerge(local, remote, '', sides, strategy)
  const winner =
    sides.local.digests.has(WHOLE) || sides.remote.digests.has(WHOLE) ? winnerOf(WHOLE, sides) : undefined
  return winner ? sides[winner].content : strategy.resolve(local, remote, agreedPart(WHOLE, sides))
}

/** Returns whether `result` lacks a change of this side, which then has to be kept elsewhere. */
export function losesChanges(side: Digests, base: Digests, result: Digests): boolean {
  for (const [part, digest] of side)
    if (part !== ORDER && digest !== base.get(part) && digest !== result.get(part)) return true
  return false
}

/** Returns the side whose version of a part is kept, or undefined for a conflict. */
export function winnerOf(
  part: string,
  {
    local,
    remote,
    base,
  }: { local: Pick<Version, 'digests'>; remote: Pick<Version, 'digests'>; base: Digests },
): 'local' | 'remote' | undefined {
  const [here, there, agreed] = [local.digests.get(part), remote.digests.get(part), base.get(part)]
  if (here === there || there === agreed) return 'local'
  return here === agreed ? 'remote' : undefined
}

function mergeLists(sides: Sides, layout: ListLayout, strategy: MergeStrategy): unknown[] {
  const [local, remote] = [sides.local.records, sides.remote.records]
  const leader = winnerOf(ORDER, sides) ?? (strategy.remoteLeads ? 'remote' : 'local')
  const keys = new Set([...sides[leader].records.keys(), ...local.keys(), ...remote.keys()])
  const isRemoved = (key: string) =>
    layout.keepsRemovals && local.has(key) !== remote.has(key) && isUnchangedWhereLeft(key, sides)
  return [...keys]
    .filter((key) => !isRemoved(key))
    .map((key) => {
      if (!remote.has(key)) return local.get(key)
      if (!local.has(key)) return remote.get(key)
      if (layout.byField) return mergeFields(key, layout.key ?? '', sides, strategy)
      const winner = winnerOf(key, sides)
      if (winner) return sides[winner].records.get(key)
      return strategy.resolve(local.get(key), remote.get(key), agreedPart(key, sides))
    })
}

/** Returns the version of a part from which those of both sides descend, if its content is known. */
function agreedPart(part: string, { base, agreed }: Sides): unknown {
  if (!agreed || agreed.digests.get(part) !== base.get(part)) return undefined
  return part === WHOLE ? agreed.content : agreed.records.get(part)
}

const isUnchangedWhereLeft = (key: string, { local, remote, base }: Sides): boolean =>
  base.has(key) && (local.digests.get(key) ?? remote.digests.get(key)) === base.get(key)

function mergeFields(key: string, keyField: string, sides: Sides, strategy: MergeStrategy): unknown {
  const [local, remote] = [sides.local.records.get(key), sides.remote.records.get(key)]
  const preferred = strategy.resolve(local, remote)
  const isInLedger = sides.base.has(fieldPart(key, keyField))
  if (!isInLedger || !isRecord(local) || !isRecord(remote)) return preferred
  const records = { local, remote }
  const fields = Object.keys({ ...local, ...remote }).flatMap((field) => {
    const winner = winnerOf(fieldPart(key, field), sides)
    if (!winner && field === 'tags') return [[field, mergeTags(local.tags, remote.tags)]]
    const record = records[winner ?? (preferred === local ? 'local' : 'remote')]
    return Object.hasOwn(record, field) ? [[field, record[field]]] : []
  })
  return Object.fromEntries(fields)
}

type Settings = Record<string, unknown>

/** Takes a single setting from the server only under the rule "remote", and not if this side alone has changed it. */
function deepMerge(
  local: Settings,
  remote: Settings,
  parent: string,
  sides: Sides,
  strategy: MergeStrategy,
): Settings {
  const merged = { ...local }
  for (const [field, theirs] of Object.entries(remote)) {
    if (field === '__proto__') continue
    const ours = Object.hasOwn(local, field) ? local[field] : undefined
    const part = fieldPart(parent, field)
    if (isRecord(theirs)) {
      if (isRecord(ours)) merged[field] = deepMerge(ours, theirs, part, sides, strategy)
      else merged[field] = ours ?? withoutPrototypeKeys(theirs)
    } else if (Array.isArray(theirs)) {
      merged[field] = union(listOf(ours), theirs)
    } else if (strategy.remoteLeads && winnerOf(part, sides) !== 'local') {
      merged[field] = theirs
    }
  }
  return merged
}

const withoutPrototypeKeys = (settings: Settings): unknown =>
  JSON.parse(JSON.stringify(settings, (field, value) => (field === '__proto__' ? undefined : value)))
