// Describes the library that the tools of a turn work on.
import { resolve } from 'node:path'
import { listWorkspaces } from '../../library'
import type { ToolContext } from './tool'

export interface ToolWorkspace {
  workspacePath: string
  /** Absent when the folder belongs to no known workspace. */
  workspaceId?: string
}

export async function resolveToolWorkspace(context: ToolContext): Promise<ToolWorkspace> {
  const workspacePath = resolve(context.workspacePath)
  const known = (await listWorkspaces()).find(({ path }) => resolve(path) === workspacePath)
  return { workspacePath, workspaceId: known?.workspaceId }
}
