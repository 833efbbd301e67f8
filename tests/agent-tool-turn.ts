// Turns of the agent in the running program, in which a scripted model calls tools one after another.
import type { ToolReply } from '../main/agent/tools/testing/tool-library'
import type { RunningApp } from './running-app'
import type { AgentServiceStandIn, ToolResult } from './stand-ins/agent-service'

/** The tool's own name, such as "doc.read", and its input. A function gets the replies so far. */
export type ToolCall = [name: string, input: object | ((replies: ToolReply[]) => object)]

/** Only ends a wait for a turn that hangs: a busy machine needs a minute and more to load the agent's script twice. */
export const TURN = { timeout: 200_000 }

export async function addAgentService({ page }: RunningApp, { url }: AgentServiceStandIn) {
  const service = {
    id: 'agent',
    name: 'Agent service',
    apiKey: 'sk-agent',
    sdkBaseURL: url,
    models: [{ id: 'lantern' }],
  }
  await page.evaluate((created) => SIVU.agent.createService(created), service)
}

/** Returns the replies that the service has received. */
export async function runToolTurn(
  { page }: RunningApp,
  service: AgentServiceStandIn,
  calls: ToolCall[],
  { question = 'Please do it.', context = '' } = {},
): Promise<ToolReply[]> {
  const steps = calls.map(([name, input]) => (results: ToolResult[]) => ({
    text: 'Working. ',
    tools: [
      [modelNameOf(name), typeof input === 'function' ? input(results.map(toReply)) : input] as [
        string,
        object,
      ],
    ],
  }))
  const marker = service.play(...steps)
  const text = `${question}\n${marker}`
  const request = {
    serviceId: 'agent',
    signalId: marker,
    system: context,
    messages: [{ role: 'user' as const, content: text }],
    parts: [{ text, origin: 'typed' as const }],
  }
  const reply = await page.evaluate((chat) => SIVU.agent.streamChat(chat), request)
  if (!reply.success) throw new Error(reply.error.message)
  return service.toolResults().map(toReply)
}

const modelNameOf = (name: string) =>
  `mcp__sivu_${name.startsWith('plugin.') ? 'plugins' : 'docs'}__${name.replace('.', '_')}`

function toReply({ name, text, isError }: ToolResult): ToolReply {
  if (isError) throw new Error(`The call of ${name} did not reach the tool: ${text}`)
  return JSON.parse(text)
}
