// Describes a version of a file by the digests of its parts: the file as a whole, its records, their fields, or single
// settings.
import { createHash } from 'node:crypto'
import { isEqual } from 'es-toolkit'
import { isRecord, textOf } from '../../../../base/values'
import { inSlices } from '../../../host'
import { isOutsideFile } from '../../foreign/attached-files'
import { isKey, isPair, type Layout, type ListLayout } from './layout'

/** Maps the name of a part to its digest. Parts that a version lacks have no entry. */
export type Digests = ReadonlyMap<string, string>

export const WHOLE = 'whole'
/** The part that stands for the sequence of a list's keys. */
export const ORDER = 'order'

export const fieldPart = (recordKey: string, field: string) => `${recordKey}\n${field}`

/** These fields describe the computer that holds the library, so a difference in them is never a change. */
export const MACHINE_FIELDS = ['workspaceId', 'worspacePath', 'isOnOtherComputer']

/** Returns whether a field may differ between computers, also because an earlier version has removed it on one. */
const isOfMachine = (field: string, record: Record<string, unknown>): boolean =>
  MACHINE_FIELDS.includes(field) ||
  isWebCover(field, record[field]) ||
  (field === 'path' && isAttachedOutsideFile(record))

const isWebCover = (field: string, value: unknown) =>
  (field === 'coverUrl' || field === 'icon') && /^\s*(https?:)?\/\//i.test(textOf(value))

/** Returns whether a record of any kind is a file from outside the library, in a chat or a task. */
const isAttachedOutsideFile = (record: Record<string, unknown>): boolean =>
  isOutsideFile(record) &&
  (textOf(record.fileId).startsWith('external-') ||
    (Boolean(record.fileId) && ('fileName' in record || record.parsed === true)))

export interface Version {
  /** Undefined when the side has no content. */
  content: unknown
  /** The records of a list by their keys, in their order. */
  records: ReadonlyMap<string, unknown>
  digests: Digests
}

const DIGEST_CHARS = 12

export async function toVersion(content: unknown, layout: Layout): Promise<Version> {
  const records = new Map<string, unknown>()
  const digests = new Map<string, string>()
  if (content === undefined || content === null) return { content: undefined, records, digests }
  if (layout.kind === 'list' && Array.isArray(content)) await addRecords(content, layout, records, digests)
  else if (layout.kind === 'settings' && isRecord(content)) addSettings(content, '', digests)
  else digests.set(WHOLE, digestOf(content))
  return { content, records, digests }
}

/** Returns the same digest for equal values, whatever the order of their fields. */
export function digestOf(value: unknown): string {
  const text = typeof value === 'object' ? JSON.stringify(value, withSortedFields) : JSON.stringify(value)
  if (text.length < DIGEST_CHARS) return text
  return createHash('sha256').update(text).digest('base64url').slice(0, DIGEST_CHARS)
}

/** Ignores the fields that differ from computer to computer. */
export const isSame = (one: unknown, other: unknown): boolean =>
  isEqual(one, other) || (isRecord(one) && isRecord(other) && digestOf(one) === digestOf(other))

export function isSameDigests(one: Digests, other: Digests): boolean {
  if (one.size !== other.size) return false
  for (const [part, digest] of one) if (other.get(part) !== digest) return false
  return true
}

async function addRecords(
  list: unknown[],
  { key: keyField, byField }: ListLayout,
  records: Map<string, unknown>,
  digests: Map<string, string>,
) {
  for await (const [key, record] of inSlices(keyedRecords(list, keyField), 100)) {
    records.set(key, record)
    if (!byField || !isRecord(record)) {
      digests.set(key, digestOf(record))
      continue
    }
    for (const [field, value] of Object.entries(record))
      if (!isOfMachine(field, record)) digests.set(fieldPart(key, field), digestOf(value))
  }
  digests.set(ORDER, digestOf([...records.keys()]))
}

/**
 * Returns the records with unique keys. When several have the same key, the second one of one side is matched with the
 * second one of the other.
 */
export function* keyedRecords(list: unknown[], keyField: string | undefined): Iterable<[string, unknown]> {
  const occurrences = new Map<string, number>()
  for (const record of list) {
    const key = keyOf(record, keyField)
    const earlier = occurrences.get(key) ?? 0
    occurrences.set(key, earlier + 1)
    yield [earlier ? `${earlier}${key}` : key, record]
  }
}

function keyOf(record: unknown, keyField: string | undefined): string {
  if (isPair(record)) return `#${record[0]}`
  const key = keyField && isRecord(record) ? record[keyField] : undefined
  return isKey(key) ? `#${key}` : `=${digestOf(record)}`
}

function addSettings(settings: Record<string, unknown>, parent: string, digests: Map<string, string>) {
  for (const [field, value] of Object.entries(settings)) {
    if (isRecord(value)) addSettings(value, fieldPart(parent, field), digests)
    else if (value !== undefined) digests.set(fieldPart(parent, field), digestOf(value))
  }
}

function withSortedFields(_field: string, value: unknown): unknown {
  if (!isRecord(value)) return value
  const fields = Object.keys(value).filter((field) => !isOfMachine(field, value))
  return Object.fromEntries(fields.sort().map((field) => [field, value[field]]))
}
