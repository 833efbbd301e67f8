// Reads the list of workspaces, which sync tools, editors and full disks can leave in any state.
import { existsSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { isRecord } from '../../base/values'
import type { WorkspaceRecord } from '../../bridge/records'
import { parseText } from './store/json-text'

/** Leaves out records without a library. Returns undefined when the file is missing or has no valid list. */
export function readWorkspaceRecords(path: string): WorkspaceRecord[] | undefined {
  if (!existsSync(path)) return undefined
  const list = parseList(readFileSync(path, 'utf8'))
  const workspaces = list?.flatMap(toWorkspace)
  return list?.length && !workspaces?.length ? undefined : workspaces
}

function parseList(text: string): unknown[] | undefined {
  try {
    const list = parseText(text)
    return Array.isArray(list) ? list : undefined
  } catch {
    return undefined
  }
}

function toWorkspace(record: unknown): WorkspaceRecord[] {
  if (!isRecord(record)) return []
  const { workspaceId, path } = record
  if (typeof workspaceId !== 'string' || typeof path !== 'string' || !workspaceId.trim() || !path) return []
  const name = typeof record.name === 'string' ? record.name : basename(path)
  return [{ ...record, workspaceId, path, name } as WorkspaceRecord]
}
