// Decides about records that both sides have changed or that the ledger doesn't know.
import { differenceBy, intersectionBy, isEqual, unionBy } from 'es-toolkit'
import { isRecord, listOf } from '../../../../base/values'
import type { ConflictStrategy } from '../../../../bridge/records'
import { changeTimeOf, TIME_FIELDS } from '../../records/change-time'
import { digestOf, isSame, keyedRecords, MACHINE_FIELDS } from './digests'
import { isPair } from './layout'
import { mergeKeyed } from './merge-keyed'
import { commonText, isText, mergeTexts } from './merge-texts'

export interface MergeStrategy {
  /** Whether the server's order of a list and its values of settings are preferred. */
  remoteLeads: boolean
  /**
   * `base` is the version from which both descend, if it is known. A version of which something is left out is added to
   * `lost`.
   */
  resolve(local: unknown, remote: unknown, base?: unknown, lost?: unknown[]): unknown
}

const isRemotePreferred: Record<ConflictStrategy, (local: unknown, remote: unknown) => boolean> = {
  local: () => false,
  remote: () => true,
  newer: (local, remote) => timeOf(remote) > timeOf(local),
}

/** `contentName` tells which values consist of parts, of which those of both versions are kept. */
export const createStrategy = (rule: ConflictStrategy, contentName = ''): MergeStrategy => ({
  remoteLeads: rule === 'remote',
  resolve(local, remote, base, lost) {
    const isRemote = isRemotePreferred[rule](local, remote)
    let isComplete = true
    const choose: Choose = (here, there) => {
      isComplete = false
      return isRemote ? there : here
    }
    const parts = partsOfRecords[contentName]
    const versions = { local, remote, base }
    const mergeWhole = rule === 'newer' ? mergeTextFile : mergeText
    const merge = CUE_LISTS.includes(contentName) ? mergeCues : mergeWhole
    const merged = parts ? mergeRecords(versions, choose, parts, isRemote) : merge(versions, choose)
    const [chosen, other] = isRemote ? [remote, local] : [local, remote]
    if (!isComplete) lost?.push(other)
    if (isEqual(merged, chosen)) return chosen
    // Windows that show a note look at its time to learn whether it has changed.
    if (!isRecord(merged) || typeof merged.updateTime !== 'number') return merged
    // A sync in one direction leaves the other side unmerged, and the next one merges both again.
    const isMergedAgain =
      timeOf(other) > timeOf(chosen) && isEqual({ ...merged, updateTime: timeOf(other) }, other)
    return isMergedAgain ? other : { ...merged, updateTime: Math.max(timeOf(local), timeOf(remote)) + 1 }
  },
})

interface Versions {
  local: unknown
  remote: unknown
  base: unknown
}

/** Returns one of two versions by the rule. Something of the other one is then lost. */
type Choose = <T>(local: T, remote: T) => T

type Merge = (versions: Versions, choose: Choose) => unknown

/** A text is merged by paragraphs if the version is known from which both descend. */
const mergeText: Merge = ({ local, remote, base }, choose) =>
  isText(local) && isText(remote) && isText(base)
    ? mergeTexts({ base, local, remote }, choose)
    : choose(local, remote)

/**
 * Each computer makes the text of a Markdown file when it first opens the file, so there may be no known common version. Such
 * texts have no time either that would tell which one is newer.
 */
const mergeTextFile: Merge = ({ local, remote, base }, choose) => {
  const isBaseMissing = isText(local) && isText(remote) && !isText(base)
  return mergeText({ local, remote, base: isBaseMissing ? commonText(local, remote) : base }, choose)
}

/** The cues of a recording, and pairs of a translation's name and its cues. */
const CUE_LISTS = ['transcriptInfo.json', 'translates.json']

/** Merges corrected cues one by one, unless cues were added, removed, split or joined. */
const mergeCues: Merge = ({ local, remote, base }, choose) => {
  if (!Array.isArray(local) || !Array.isArray(remote) || !Array.isArray(base)) return choose(local, remote)
  if (local.length !== base.length || remote.length !== base.length) return choose(local, remote)
  return local.map((here, index) => {
    const [there, before] = [remote[index], base[index]]
    if (isEqual(here, there) || isEqual(there, before)) return here
    return isEqual(here, before) ? there : mergeCues({ local: here, remote: there, base: before }, choose)
  })
}

const mergeUnion: Merge = ({ base, local, remote }) => {
  const [here, there] = [listOf(local), listOf(remote)]
  const kept = intersectionBy(here, there, digestOf)
  const removed = differenceBy(listOf(base), kept, digestOf)
  return differenceBy(union(here, there), removed, digestOf)
}

/** Returns the tags that either side has given to a document. Without a known `base`, a removed one may return. */
export const mergeTags: MergeStrategy['resolve'] = (local, remote, base) =>
  mergeUnion({ local, remote, base }, (here) => here)

const mergeListBy =
  (idField: string): Merge =>
  ({ base, local, remote }, choose) => {
    const byId = (records: unknown) => new Map(keyedRecords(listOf(records), idField))
    return mergeKeyed<unknown>(
      { base: byId(base), local: byId(local), remote: byId(remote) },
      {
        isSame,
        resolve(here, there) {
          if (isUnfinished(here) === isUnfinished(there)) return [choose(here, there)]
          return [isUnfinished(here) ? there : here]
        },
      },
    )
  }

/** Such an answer in a chat was stored while more of it was expected. */
const isUnfinished = (message: unknown) => isRecord(message) && Boolean(message.isUnfinished)

const mergeComments: Merge = ({ local, remote }) => {
  const idOf = (comment: unknown) => (isRecord(comment) ? comment.id : undefined) ?? digestOf(comment)
  const merged = [...listOf(local)]
  for (const comment of listOf(remote)) {
    const index = merged.findIndex((known) => idOf(known) === idOf(comment))
    if (index === -1) merged.push(comment)
    else if (timeOf(comment) > timeOf(merged[index])) merged[index] = comment
  }
  return merged
}

/** The fields that consist of parts, in the records of each list. */
const partsOfRecords: Readonly<Record<string, Readonly<Record<string, Merge>>>> = {
  'annotations.json': {
    comments: mergeComments,
    tags: mergeUnion,
    image: () => undefined, // It is drawn again.
  },
  'conversations.json': { chatMessages: mergeListBy('messageId') },
  'chatList.json': { chatMessages: mergeListBy('messageId') },
  'noteData.json': { content: mergeText, quotes: mergeUnion },
  'trash.json': { files: mergeListBy('fileId'), folders: mergeListBy('folderId') },
}

/** Merges field by field if the common version is known. Otherwise all fields but those with parts are of one side. */
function mergeRecords(
  { local, remote, base }: Versions,
  choose: Choose,
  parts: Readonly<Record<string, Merge>>,
  isRemote: boolean,
): unknown {
  if (!isRecord(local) || !isRecord(remote)) return choose(local, remote)
  const known = isRecord(base) ? base : undefined
  const mergeField = (field: string) => {
    const versions = { local: local[field], remote: remote[field], base: known?.[field] }
    if (MACHINE_FIELDS.includes(field) || isSame(versions.local, versions.remote)) return versions.local
    if (known && isEqual(versions.remote, versions.base)) return versions.local
    if (known && isEqual(versions.local, versions.base)) return versions.remote
    if (TIME_FIELDS.includes(field)) return isRemote ? versions.remote : versions.local
    return parts[field] ? parts[field](versions, choose) : choose(versions.local, versions.remote)
  }
  const fields = Object.keys({ ...local, ...remote }).map((field) => [field, mergeField(field)])
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

/** Returns the local entries, followed by the remote ones whose content is not among them. */
export const union = (local: unknown[], remote: unknown[]): unknown[] => unionBy(local, remote, digestOf)

const timeOf = (entry: unknown) => changeTimeOf(isPair(entry) ? entry[1] : entry)
