// A turn of the same SDK with the same options, without the application: its tools are empty and every call is allowed.
import { join } from 'node:path'
import type { StreamChatRequest } from '../../../bridge/ai'
import { buildAgentEnv } from '../../../main/agent/process/environment'
import { loadAgentSdk, resolveClaudeCliPath } from '../../../main/agent/process/sdk'
import { agentSystemPrompt } from '../../../main/agent/prompts/rules'
import { buildQueryOptions } from '../../../main/agent/runner/query-options'
import { documentTools, pluginTools } from '../../../main/agent/tools'
import { FakeWindow } from '../../../main/host/testing/fake-platform'

/** Milliseconds until the first piece of text. */
export async function timeBareTurn(userData: string, serviceUrl: string, prompt: string): Promise<number> {
  // Loading the SDK and building the options happen before the clock starts. Creating the two tool
  // servers and starting the query belong to `turn()`, so they are counted.
  const turn = await prepareBareTurn(userData, serviceUrl, prompt)
  const started = performance.now()
  let firstPieceMs: number | undefined
  for await (const message of turn()) {
    const event = message.type === 'stream_event' ? message.event : undefined
    if (event?.type === 'content_block_delta' && event.delta.type === 'text_delta') {
      // Only the first piece of text sets the time. The loop still reads the turn to its end.
      firstPieceMs ??= performance.now() - started
    }
  }
  // A turn that ends without any text must fail here, as it has no time that could be compared.
  if (firstPieceMs === undefined) throw new Error('The bare turn gave no answer')
  return firstPieceMs
}

/** Milliseconds until a turn that is asked for JSON has ended. The service has to know the schema. */
export async function timeBareResult(userData: string, serviceUrl: string, schema: object): Promise<number> {
  // The question is fixed, since only the schema decides what has to come back.
  const turn = await prepareBareTurn(userData, serviceUrl, 'Why?', {
    type: 'json_schema',
    schema: { ...schema },
  })
  const started = performance.now()
  // A result without structured output fails the measurement instead of passing as a quick turn.
  // Messages of other types are just read.
  for await (const message of turn())
    if (message.type === 'result' && !('structured_output' in message)) throw new Error('There was no result')
  return performance.now() - started
}

/**
 * Does all that precedes a turn and returns the function that starts it, so that callers can set
 * their clock in between.
 */
async function prepareBareTurn(
  userData: string,
  serviceUrl: string,
  prompt: string,
  outputFormat?: StreamChatRequest['outputFormat'],
) {
  const sdk = await loadAgentSdk()
  const provider = { id: '', name: '', apiBaseUrl: serviceUrl, model: 'lantern', apiKey: 'k' }
  const nodeExecutable = process.execPath
  // The last two entries win over those of `buildAgentEnv`, so home and configuration lie in the
  // folder of this measurement.
  const env = {
    ...buildAgentEnv({ provider, nodeExecutable }),
    HOME: userData,
    CLAUDE_CONFIG_DIR: join(userData, 'agent-home'),
  }
  const window = new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })
  const options = buildQueryOptions({
    request: { sessionId: '', window, prompt, provider, systemPrompt: agentSystemPrompt, outputFormat },
    launch: { sdk, env, nodeExecutable, claudeCliPath: resolveClaudeCliPath() },
    skills: [],
    isRestricted: true,
    toolContext: {
      workspacePath: join(userData, 'Sivu.library'),
      signalId: '',
      signal: new AbortController().signal,
      window,
      typedPaths: [],
      typedAddresses: [],
      showAddress() {},
      temporaryOutputs: new Set(),
    },
    // Answers at once and hands the input back unchanged, so no turn waits for a decision.
    evaluateToolPermission: async (_toolName, updatedInput) => ({ behavior: 'allow', updatedInput }),
  })
  // Names, descriptions and input schemas are the real ones, so the model is offered the same
  // tools as in the application. Only the work behind them is gone.
  const emptyServer = (name: string, tools: typeof documentTools) =>
    sdk.createSdkMcpServer({
      name,
      tools: tools.map(({ name, description, input }) => ({
        name,
        description,
        inputSchema: input,
        handler: async () => ({ content: [{ type: 'text', text: '{}' }] }),
      })),
    })

  return () => {
    const mcpServers = {
      sivu_docs: emptyServer('sivu_docs', documentTools),
      sivu_plugins: emptyServer('sivu_plugins', pluginTools),
    }
    // `cwd` and `mcpServers` stand after the spread, so they replace whatever `buildQueryOptions`
    // has set for them.
    return sdk.query({ prompt, options: { ...options, cwd: userData, mcpServers } })
  }
}
