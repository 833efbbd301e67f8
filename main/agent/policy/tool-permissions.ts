import type { AgentSkill } from '../../../bridge/skills'
import { readSetting } from '../../host'
import type { PathScope } from '../tools'
import { PermissionCenter } from './permission-center'
import { type PolicyConfig, SecurityPolicy } from './security-policy'

const PERMISSION_TIMEOUT_MS = 60_000

const DEFAULT_CONFIG: PolicyConfig = {
  allowedTools: [],
  blockedTools: [],
  requireHighRiskConfirmation: false,
}

export type PermissionAnswer =
  { behavior: 'allow'; updatedInput: Record<string, unknown> } | { behavior: 'deny'; message: string }

/** Describes the turn that wants to call a tool. */
export interface ToolCaller {
  sessionId: string
  permissionMode?: string
  skills: Pick<AgentSkill, 'name'>[]
  toolContext: PathScope
}

/** Without the restriction the agent gets the SDK's own tools, a shell among them. */
export const shouldEnforceReadOnlyDocToolsOnly = (): boolean =>
  process.env.SIVU_AGENT_ALLOW_NON_DOC_TOOLS !== '1' && readSetting('agentSkill')?.useCodexLibrary !== true

/** Turns the policy's decisions into answers for the agent. */
export class ToolPermissions {
  readonly center = new PermissionCenter()
  readonly #policy: SecurityPolicy

  constructor(config = DEFAULT_CONFIG) {
    this.#policy = new SecurityPolicy(config)
  }

  async evaluateToolPermission(
    caller: ToolCaller,
    toolName: string,
    input: Record<string, unknown>,
  ): Promise<PermissionAnswer> {
    const allowed = { behavior: 'allow', updatedInput: inWorkspace(toolName, input, caller) } as const
    if (caller.permissionMode === 'bypassPermissions') return allowed
    const { outcome, reason } = await this.#policy.evaluate({
      toolName,
      input,
      scope: caller.toolContext,
      skillNames: caller.skills.map(({ name }) => name),
      enforceReadOnlyDocToolsOnly: shouldEnforceReadOnlyDocToolsOnly(),
    })
    if (outcome === 'allow') return allowed
    if (outcome === 'deny') return { behavior: 'deny', message: reason }
    const request = { sessionId: caller.sessionId, toolName, input, reason }
    const { allow, message } = await this.center.requestPermission(request, PERMISSION_TIMEOUT_MS)
    return allow ? allowed : { behavior: 'deny', message: message || 'Permission denied by user.' }
  }
}

/** Without a path these tools search the agent's working folder, which is empty, and find nothing. */
const SEARCH_TOOLS = ['Glob', 'Grep']

const inWorkspace = (toolName: string, input: Record<string, unknown>, { toolContext }: ToolCaller) =>
  SEARCH_TOOLS.includes(toolName) && !input.path ? { ...input, path: toolContext.workspacePath } : input
