// Builds the options that the SDK gets for one attempt of a turn.
import type { HookCallbackMatcher, Options, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import { messageOf } from '../../../base/values'
import type { AgentSkill } from '../../../bridge/skills'
import { agentWorkingFolder } from '../home'
import { BUILT_IN_TOOLS, type PermissionAnswer } from '../policy'
import type { AgentLaunch } from '../process'
import { buildAgentHooks } from '../prompts/hooks'
import type { PromptBlock } from '../prompts/images'
import { buildSubagentDefinitions } from '../prompts/subagents'
import { withSkillList, withWorkspacePath } from '../prompts/system-prompt'
import type { ToolContext } from '../tools'
import { createToolServers } from './tool-servers'
import type { AgentSendRequest } from './types'

const DEFAULT_MAX_TURNS = 40

const ABORTED: PermissionAnswer = { behavior: 'deny', message: 'Tool permission request aborted.' }

/** The part of a turn that stays the same when it is attempted a second time. */
export interface TurnSetup {
  request: AgentSendRequest
  launch: AgentLaunch
  skills: AgentSkill[]
  toolContext: ToolContext
  /** A restricted agent gets our own tools, and only a few of the SDK's. */
  isRestricted: boolean
  /** The id of the session to resume, or the path of its record. */
  resume?: string
  evaluateToolPermission(toolName: string, input: Record<string, unknown>): Promise<PermissionAnswer>
}

export function buildQueryOptions(setup: TurnSetup): Options {
  const { request, launch, skills, toolContext } = setup
  const { maxTurns = 0, permissionMode = 'default', outputFormat } = request
  return {
    cwd: agentWorkingFolder(),
    env: launch.env,
    executable: 'node',
    pathToClaudeCodeExecutable: launch.claudeCliPath,
    // Sync and import write to workspaces, so no settings, servers or hook commands may be loaded from one or from a
    // skill. The source "user" stands for our own folder; without it the SDK would not find the skills.
    settingSources: ['user'],
    settings: { disableAllHooks: true, disableSkillShellExecution: true },
    strictMcpConfig: true,
    tools: setup.isRestricted ? BUILT_IN_TOOLS : undefined,
    mcpServers: createToolServers(launch.sdk, toolContext),
    permissionMode,
    allowDangerouslySkipPermissions: permissionMode === 'bypassPermissions',
    canUseTool: async (toolName, input, { signal, toolUseID }) => ({
      ...(await decide(setup, toolName, input, signal)),
      toolUseID,
    }),
    hooks: {
      ...buildAgentHooks(request.prompt),
      PreToolUse: [policyHook(setup)],
      ...(outputFormat && { PostToolUse: [endAtStructuredOutput] }),
    },
    model: request.provider.model,
    maxTurns: maxTurns >= 1 ? Math.floor(maxTurns) : DEFAULT_MAX_TURNS,
    systemPrompt: withSkillList(
      setup.isRestricted
        ? request.systemPrompt
        : withWorkspacePath(request.systemPrompt, toolContext.workspacePath),
      skills,
    ),
    agents: buildSubagentDefinitions(request.prompt, skills),
    agentProgressSummaries: true,
    includePartialMessages: true,
    outputFormat,
    persistSession: !outputFormat && !request.isTemporary,
    resume: setup.resume,
  }
}

/** The agent asks the permission callback only for calls that it deems risky, but a hook sees every call. */
const policyHook = (setup: TurnSetup): HookCallbackMatcher => ({
  hooks: [
    async (call, _toolUseId, { signal }) => {
      if (call.hook_event_name !== 'PreToolUse') return {}
      const answer = await decide(setup, call.tool_name, call.tool_input as Record<string, unknown>, signal)
      return {
        hookSpecificOutput: {
          hookEventName: 'PreToolUse',
          permissionDecision: answer.behavior,
          permissionDecisionReason: answer.behavior === 'deny' ? answer.message : undefined,
          updatedInput: answer.behavior === 'allow' ? answer.updatedInput : undefined,
        },
      }
    },
  ],
})

/**
 * A decision that comes after the turn has ended is replaced by a refusal. A failure denies the call, because the agent
 * ignores a hook that throws.
 */
async function decide(
  setup: TurnSetup,
  toolName: string,
  input: Record<string, unknown>,
  signal: AbortSignal,
) {
  const isAborted = () => signal.aborted || setup.toolContext.signal.aborted
  if (isAborted()) return ABORTED
  const answer = await setup
    .evaluateToolPermission(toolName, input)
    .catch((error): PermissionAnswer => ({ behavior: 'deny', message: messageOf(error) }))
  return isAborted() ? ABORTED : answer
}

/**
 * Ends the turn at the structured output. The SDK would otherwise send the whole context again, only for a closing
 * remark.
 */
const endAtStructuredOutput: HookCallbackMatcher = {
  matcher: 'StructuredOutput',
  hooks: [async () => ({ continue: false })],
}

export const promptOf = ({ prompt, promptContent }: AgentSendRequest) =>
  promptContent?.length ? promptContentStream(promptContent) : prompt

async function* promptContentStream(content: PromptBlock[]): AsyncGenerator<SDKUserMessage> {
  yield { type: 'user', message: { role: 'user', content }, parent_tool_use_id: null, session_id: '' }
}
