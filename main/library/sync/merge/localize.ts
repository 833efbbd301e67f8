import { isRecord } from '../../../../base/values'

const LISTS_WITH_OWNER = ['file.json', 'folder.json', 'trash.json', 'noteData.json']

export interface Owner {
  workspaceId: string
  library: string
}

/** Makes the records of a root list name this computer's workspace, also those inside trash entries and notes. */
export function localize(path: string, content: unknown, owner: Owner): unknown {
  if (!LISTS_WITH_OWNER.includes(path) || !Array.isArray(content)) return content
  return content.map((record) => withOwner(isRecord(record) ? { ...record, workspaceId: '' } : record, owner))
}

/**
 * Like `localize`, but changes only records that name another workspace or none. A library may have had several workspace
 * ids, and a document without one would count as a file outside of every library.
 */
export function localizeForeign<T>(path: string, list: T[], owner: Owner): T[] {
  const isForeign = (record: unknown) => isRecord(record) && record.workspaceId !== owner.workspaceId
  if (!LISTS_WITH_OWNER.includes(path) || !list.some(isForeign)) return list
  return list.flatMap((record) => (isForeign(record) ? (localize(path, [record], owner) as T[]) : record))
}

function withOwner(value: unknown, owner: Owner): unknown {
  if (Array.isArray(value)) return value.map((entry) => withOwner(entry, owner))
  if (!isRecord(value)) return value
  const fields = Object.entries(value).map(([field, inner]) => {
    if (field === 'workspaceId') return [field, owner.workspaceId]
    return [field, field === 'worspacePath' ? owner.library : withOwner(inner, owner)]
  })
  return Object.fromEntries(fields)
}
