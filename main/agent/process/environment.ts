// The environment variables of the agent's process. By default the agent reads files that a prompt names, obeys
// settings that it finds, and sends the API key to the SDK's maker.
import { delimiter, dirname, isAbsolute } from 'node:path'
import { mapValues } from 'es-toolkit'
import { isLoopback } from '../../host'
import { agentHomeFolder, agentWorkingFolder } from '../home'
import type { AgentProvider } from '../services/services'

type Environment = Record<string, string | undefined>

export interface AgentEnvSources {
  provider: AgentProvider
  nodeExecutable: string
  pythonExecutable?: string
  httpProxyUrl?: string
  inherited?: Environment
}

const FOREIGN_VARIABLE = /^(ANTHROPIC_|CLAUDE|SIVU_)/i

/** Without any token the agent asks for a login, or uses one that the system's keychain holds. */
const TOKEN_OF_KEYLESS_SERVICES = 'none'

const RESTRICTIONS = {
  CLAUDE_AGENT_SDK_DISABLE_BUILTIN_AGENTS: '1',
  CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
  // With attachments, "@path" in any text, even in a quoted passage, would send that file. The switch also hides the
  // list of skills.
  CLAUDE_CODE_DISABLE_ATTACHMENTS: '1',
  CLAUDE_CODE_DISABLE_CLAUDE_MDS: '1',
  CLAUDE_CODE_DISABLE_AUTO_MEMORY: '1',
  // All chats share the working folder, and a task that one of them schedules there would ask its question in another.
  CLAUDE_CODE_DISABLE_CRON: '1',
  // After a broken stream the SDK would request the answer again without streaming: it would be paid for and never
  // shown.
  CLAUDE_CODE_DISABLE_NONSTREAMING_FALLBACK: '1',
  // With the default of ten retries a wrong key would be reported only after minutes.
  CLAUDE_CODE_MAX_RETRIES: '2',
  // With the default limit, the largest page of a document would be cut down to 2 KB.
  MAX_MCP_OUTPUT_TOKENS: '150000',
}

export function buildAgentEnv(sources: AgentEnvSources): Environment {
  const { provider, nodeExecutable, pythonExecutable, inherited = process.env } = sources
  return {
    // The SDK lays the host's environment under this one, so a variable that is merely left out would come back.
    ...mapValues(inherited, (value, name) => (FOREIGN_VARIABLE.test(name) ? undefined : value)),
    ...searchPathVariables(nodeExecutable, inherited),
    ...(pythonExecutable && { PYTHON: pythonExecutable, PYTHON3: pythonExecutable }),
    ...proxyVariables(sources, inherited),
    ...serviceVariables(provider),
    ...RESTRICTIONS,
    CLAUDE_CONFIG_DIR: agentHomeFolder(),
    // The agent asks git about its working folder, and git would obey a repository in any folder around it.
    GIT_CEILING_DIRECTORIES: dirname(agentWorkingFolder()),
    CLAUDE_AGENT_SDK_CLIENT_APP: inherited.CLAUDE_AGENT_SDK_CLIENT_APP || 'sivu/1.0',
  }
}

function searchPathVariables(nodeExecutable: string, inherited: Environment): Environment {
  if (!isAbsolute(nodeExecutable)) return {}
  const PATH = [dirname(nodeExecutable), inherited.PATH ?? inherited.Path].filter(Boolean).join(delimiter)
  return process.platform === 'win32' ? { PATH, Path: PATH } : { PATH }
}

/** Sets the proxy variables in both spellings, because an inherited lower-case variable would take precedence. */
function proxyVariables(
  { provider, httpProxyUrl: url }: AgentEnvSources,
  inherited: Environment,
): Environment {
  const direct = [
    'localhost,127.0.0.1,::1',
    isLoopback(provider.apiBaseUrl) && new URL(provider.apiBaseUrl).hostname,
    !url && (inherited.no_proxy ?? inherited.NO_PROXY),
  ]
    .filter(Boolean)
    .join(',')
  return {
    ...(url && { HTTPS_PROXY: url, https_proxy: url, HTTP_PROXY: url, http_proxy: url }),
    NO_PROXY: direct,
    no_proxy: direct,
  }
}

function serviceVariables({ apiBaseUrl, apiKey, model }: AgentProvider): Environment {
  return {
    ANTHROPIC_BASE_URL: apiBaseUrl,
    // A key in this variable also goes to the SDK's maker, whichever service it belongs to.
    ANTHROPIC_API_KEY: '',
    ANTHROPIC_AUTH_TOKEN: apiKey || TOKEN_OF_KEYLESS_SERVICES,
    ...(apiKey && { ANTHROPIC_CUSTOM_HEADERS: `x-api-key: ${apiKey}` }),
    // Without these variables, subagents, skills and summaries would request models that the user did not choose.
    ANTHROPIC_MODEL: model,
    CLAUDE_CODE_SUBAGENT_MODEL: model,
    ANTHROPIC_DEFAULT_HAIKU_MODEL: model,
    ANTHROPIC_DEFAULT_SONNET_MODEL: model,
    ANTHROPIC_DEFAULT_OPUS_MODEL: model,
  }
}
