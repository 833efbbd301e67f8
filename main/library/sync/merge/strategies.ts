// Decides about records that both sides have changed or that the ledger doesn't know.
import { unionBy } from 'es-toolkit'
import { isRecord, listOf } from '../../../../base/values'
import type { ConflictStrategy } from '../../../../bridge/records'
import { changeTimeOf } from '../../records/change-time'
import { digestOf } from './digests'
import { isPair } from './layout'

export interface MergeStrategy {
  /** Whether the server's order of a list and its values of settings are preferred. */
  remoteLeads: boolean
  resolve(local: unknown, remote: unknown): unknown
}

const LocalMergeStrategy: MergeStrategy = { remoteLeads: false, resolve: (local) => local }

const RemoteMergeStrategy: MergeStrategy = { remoteLeads: true, resolve: (_local, remote) => remote }

const NewerMergeStrategy: MergeStrategy = { remoteLeads: false, resolve: newerOf }

/** The rule chooses one of two versions of an annotation. The comments and tags of both are kept. */
const annotationMergeStrategy = (rule: MergeStrategy): MergeStrategy => ({
  remoteLeads: false,
  resolve(local, remote) {
    const body = rule.resolve(local, remote)
    if (!isRecord(local) || !isRecord(remote) || !isRecord(body)) return body
    const comments = mergeComments(listOf(local.comments), listOf(remote.comments))
    return { ...body, comments, tags: union(listOf(local.tags), listOf(remote.tags)) }
  },
})

export function createStrategy(rule: ConflictStrategy, contentName?: string): MergeStrategy {
  const strategy = { local: LocalMergeStrategy, remote: RemoteMergeStrategy, newer: NewerMergeStrategy }[rule]
  return contentName === 'annotations.json' ? annotationMergeStrategy(strategy) : strategy
}

/** Returns the local entries, followed by the remote ones whose content is not among them. */
export const union = (local: unknown[], remote: unknown[]): unknown[] => unionBy(local, remote, digestOf)

function newerOf(local: unknown, remote: unknown): unknown {
  const timeOf = (entry: unknown) => changeTimeOf(isPair(entry) ? entry[1] : entry)
  return timeOf(remote) > timeOf(local) ? remote : local
}

function mergeComments(local: unknown[], remote: unknown[]): unknown[] {
  const idOf = (comment: unknown) => (isRecord(comment) ? comment.id : undefined) ?? digestOf(comment)
  const merged = [...local]
  for (const comment of remote) {
    const index = merged.findIndex((known) => idOf(known) === idOf(comment))
    if (index === -1) merged.push(comment)
    else merged[index] = newerOf(merged[index], comment)
  }
  return merged
}
