// Decides about every tool call of the agent. The first rule that applies ends the evaluation.
import { isRecord, textOf } from '../../../base/values'
import { findPathEscape, type PathScope } from '../tools'

/** The SDK's own tools that a restricted agent may still use. */
export const BUILT_IN_TOOLS = ['Agent', 'Skill', 'TodoWrite']

const DOCUMENT_TOOL_PREFIX = 'mcp__sivu_docs__'
const PLUGIN_TOOL_PREFIX = 'mcp__sivu_plugins__'

/** The input of these tools is prose, in which the name of a command is harmless. */
const PROSE_TOOLS = ['todowrite', 'agent', 'structuredoutput']

const WRITING_TOOLS = ['write', 'edit', 'notebookedit']

const HIGH_RISK_NAME = /bash|shell|exec|terminal|network|http/

const dangerousCommandPatterns = [
  /(^|\s)sudo(\s|$)/i,
  /(^|\s)su(\s|$)/i,
  /\brm\s+-rf\s+\/(\s|$)/i,
  /\bmkfs(\.| )/i,
  /\bdd\s+if=/i,
  /curl\s+[^|]*\|\s*(bash|sh)/i,
  /wget\s+[^|]*\|\s*(bash|sh)/i,
  /\bshutdown\b/i,
  /\breboot\b/i,
]

export interface PolicyConfig {
  /** An empty list means no restriction. */
  allowedTools: string[]
  blockedTools: string[]
  requireHighRiskConfirmation: boolean
}

export interface PolicyInput {
  toolName: string
  input: unknown
  scope: PathScope
  /** The skills that we gave to the agent. The SDK also brings skills of its own, which are not allowed. */
  skillNames: string[]
  enforceReadOnlyDocToolsOnly: boolean
}

export interface PolicyDecision {
  outcome: 'allow' | 'deny' | 'ask'
  reason: string
}

export class SecurityPolicy {
  constructor(private readonly config: PolicyConfig) {}

  async evaluate(call: PolicyInput): Promise<PolicyDecision> {
    const refusal =
      this.#checkLists(call) ?? checkRestriction(call) ?? checkCommands(call) ?? (await checkPaths(call))
    if (refusal) return { outcome: 'deny', reason: refusal }
    if (this.config.requireHighRiskConfirmation && HIGH_RISK_NAME.test(normalize(call.toolName))) {
      return { outcome: 'ask', reason: `Tool "${call.toolName}" is high-risk and requires approval.` }
    }
    return { outcome: 'allow', reason: 'Allowed by security policy.' }
  }

  #checkLists({ toolName }: PolicyInput): string | undefined {
    const { allowedTools, blockedTools } = this.config
    const isIn = (list: string[]) => list.map(normalize).includes(normalize(toolName))
    if (isIn(blockedTools)) return `Tool "${toolName}" is blocked by policy.`
    if (allowedTools.length > 0 && !isIn(allowedTools)) return `Tool "${toolName}" is not in allowedTools.`
  }
}

function checkRestriction({ toolName, input, skillNames, enforceReadOnlyDocToolsOnly }: PolicyInput) {
  const name = normalize(toolName)
  if (!enforceReadOnlyDocToolsOnly || isOwnTool(name)) return undefined
  const fields = isRecord(input) ? input : {}
  if (name === 'skill') {
    const skill = textOf(fields.skill).replace(/^\//, '')
    return skillNames.includes(skill) ? undefined : `Skill "${skill}" is not available.`
  }
  // For an isolated subagent the SDK needs a git repository in the working folder, which is empty.
  if (name === 'agent' && fields.isolation)
    return 'Subagents cannot be isolated. Call the tool without "isolation".'
  if (PROSE_TOOLS.includes(name)) return undefined
  return `Tool "${toolName}" is not allowed. Only sivu_docs/sivu_plugins MCP tools and Skill are permitted.`
}

function checkCommands({ toolName, input }: PolicyInput) {
  const name = normalize(toolName)
  if (name.startsWith(DOCUMENT_TOOL_PREFIX) || PROSE_TOOLS.includes(name)) return undefined
  return holdsDangerousCommand(input) ? 'Dangerous command pattern detected in tool input.' : undefined
}

function holdsDangerousCommand(value: unknown): boolean {
  if (typeof value === 'string') return dangerousCommandPatterns.some((pattern) => pattern.test(value))
  return typeof value === 'object' && value !== null && Object.values(value).some(holdsDangerousCommand)
}

/** Our own tools check their paths themselves, on the final payload. A structured result is only data. */
async function checkPaths({ toolName, input, scope }: PolicyInput) {
  const name = normalize(toolName)
  if (isOwnTool(name) || name === 'structuredoutput') return undefined
  return findPathEscape(input, WRITING_TOOLS.includes(name) ? 'write' : 'read', scope)
}

const isOwnTool = (name: string) =>
  name.startsWith(DOCUMENT_TOOL_PREFIX) || name.startsWith(PLUGIN_TOOL_PREFIX)

const normalize = (toolName: string) => toolName.trim().toLowerCase()
