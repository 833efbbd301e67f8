// The only module that loads the agent SDK. It is large, and may be missing: its licence keeps it out of our bundle.
import { join } from 'node:path'
import { once } from 'es-toolkit'
import { messageOf } from '../../../base/values'
import { resolveLibrary } from '../../host'

export type AgentSdk = typeof import('@anthropic-ai/claude-agent-sdk')

const SDK_PACKAGE = '@anthropic-ai/claude-agent-sdk'

export const loadAgentSdk = once(
  (): Promise<AgentSdk> =>
    import('@anthropic-ai/claude-agent-sdk').catch((error) => {
      throw new Error(
        `Agent mode needs the package ${SDK_PACKAGE}, which can't be loaded: ${messageOf(error)}`,
        {
          cause: error,
        },
      )
    }),
)

export const resolveClaudeCliPath = () => join(resolveLibrary(SDK_PACKAGE), 'cli.js')
