// An Anthropic-compatible service that answers by script.
//
//   const service = await startAgentService()
//   const marker = service.play({ tools: [['mcp__sivu_docs__doc_list', {}]] }, { text: 'Two documents.' })
//   await ask(`What is in my library? ${marker}`)
//   expect(service.toolResults()).toMatchObject([{ name: 'mcp__sivu_docs__doc_list' }])
//
// The n-th request after the message with the marker gets the n-th step, and "Done." once the steps are used up.
// The prompt of a subagent can carry a marker of its own.
//
// Like real services, it refuses the reasoning of others. With `limits` it also refuses pictures and long requests.
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text as readText } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'

export interface Step {
  think?: string
  /** Streamed word by word. */
  text?: string
  tools?: [name: string, input: object][]
  /** A pause after each word. */
  pauseMs?: number
  /** The answer stays open after its first block, until the client leaves ("hang") or the connection is cut. */
  end?: 'hang' | 'cut'
  /** Why the model ended, if not as usual: "max_tokens", "refusal". */
  stopReason?: string
  /** Refuses the request with `message`. */
  status?: number
  message?: string
  /** Refuses the request if it asks for thinking. */
  refuseThinking?: boolean
}

/** A function gets the tool results since the marker. The answer waits until its promise resolves. */
export type ScriptStep = Step | ((results: ToolResult[]) => Step | Promise<Step>)

export interface ToolResult {
  name: string
  text: string
  isError: boolean
}

interface Block {
  type: string
  text?: string
  id?: string
  name?: string
  tool_use_id?: string
  content?: string | Block[]
  is_error?: boolean
  signature?: string
}

interface Message {
  role: string
  content: string | Block[]
}

export interface AgentRequest {
  headers: IncomingHttpHeaders
  body: {
    model: string
    messages: Message[]
    system?: Block[]
    tools?: { name: string; input_schema?: { properties?: object } }[]
    thinking?: object
  }
  end: 'open' | 'answered' | 'closed'
}

interface Limits {
  isBlind?: boolean
  /** The length of all messages as JSON. */
  maxChars?: number
}

export type AgentServiceStandIn = Awaited<ReturnType<typeof startAgentService>>

/**
 * `url` is the address to enter for the service. The caller has to stop it. `respond` is called first; the scripts answer
 * when it resolves with undefined.
 */
export async function startAgentService(
  respond: (body: AgentRequest['body']) => Promise<Step | undefined> = async () => undefined,
  limits: Limits = {},
) {
  const signature = randomUUID()
  const scripts: ScriptStep[][] = []
  const requests: AgentRequest[] = []
  let answerCount = 0

  const server = createServer(async (request, response) => {
    const body = await readText(request).catch(() => '')
    if (request.url?.endsWith('/chat/completions')) return answerPlainly(response)
    // The agent also sends "HEAD /" and asks for token counts. It works without answers to these.
    if (!body || !/^\/v1\/messages(\?|$)/.test(request.url ?? '')) return refuse(response, 404)
    const entry: AgentRequest = { headers: request.headers, body: JSON.parse(body), end: 'open' }
    requests.push(entry)
    response.on('close', () => {
      entry.end = response.writableEnded ? 'answered' : 'closed'
    })
    const refusal = refusalOf(entry.body.messages, limits, signature)
    if (refusal) return refuse(response, 400, refusal)
    const step = (await respond(entry.body)) ?? (await nextStep(scripts, entry.body.messages))
    if (step.refuseThinking && entry.body.thinking)
      refuse(response, 400, 'adaptive thinking is not supported')
    else if (step.status) refuse(response, step.status, step.message)
    else await answer(response, { ...step, signature }, entry.body.model, ++answerCount)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** The requests for messages, oldest first. A test may empty the list. */
    requests,
    /** A test may change them. */
    limits,
    /** Returns the marker to put into a question. */
    play: (...steps: ScriptStep[]) => `PLAY${scripts.push(steps) - 1}`,
    /** The results of the tools since the marker of the latest request. */
    toolResults: () => toolResultsOf(sinceMarker(requests.at(-1)?.body.messages ?? [])),
    stop() {
      server.close()
      server.closeAllConnections()
    },
  }
}

function refusalOf(messages: Message[], limits: Limits, signature: string): string | undefined {
  const blocks = messages.flatMap(({ content }) => (typeof content === 'string' ? [] : content))
  if (blocks.some((block) => block.type === 'thinking' && block.signature !== signature))
    return 'messages.1.content.0: Invalid `signature` in `thinking` block'
  if (limits.isBlind && blocks.some(({ type }) => type === 'image'))
    return 'This model does not support image input'
  const { length } = JSON.stringify(messages)
  if (length > (limits.maxChars ?? Infinity))
    return `prompt is too long: ${length} tokens > ${limits.maxChars} maximum`
  return undefined
}

async function nextStep(scripts: ScriptStep[][], conversation: Message[]): Promise<Step> {
  const messages = sinceMarker(conversation)
  const steps = scripts[Number(messages[0] && markerOf(messages[0]))]
  const step = steps?.[messages.filter(({ role }) => role === 'assistant').length] ?? { text: 'Done.' }
  return typeof step === 'function' ? step(toolResultsOf(messages)) : step
}

function sinceMarker(messages: Message[]): Message[] {
  const start = messages.findLastIndex(markerOf)
  return start < 0 ? [] : messages.slice(start)
}

const markerOf = ({ role, content }: Message): string | undefined =>
  role === 'user' ? [...textOf(content).matchAll(/PLAY(\d+)/g)].at(-1)?.[1] : undefined

export const textOf = (content: string | Block[] = ''): string =>
  typeof content === 'string' ? content : content.flatMap((block) => block.text ?? []).join('\n')

function toolResultsOf(messages: Message[]): ToolResult[] {
  const blocks = messages.flatMap(({ content }) => (typeof content === 'string' ? [] : content))
  return blocks
    .filter(({ type }) => type === 'tool_result')
    .map((result) => ({
      name: blocks.find(({ id }) => id === result.tool_use_id)?.name ?? '',
      // The agent appends reminders of its own to some results.
      text: textOf(result.content).replace(/\s*<system-reminder>.*$/s, ''),
      isError: result.is_error === true,
    }))
}

/** Answers a question in normal mode, which has another format. */
function answerPlainly(response: ServerResponse) {
  const piece = { choices: [{ delta: { content: 'A plain answer.' } }] }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  response.end(`data: ${JSON.stringify(piece)}\n\ndata: [DONE]\n\n`)
}

function refuse(response: ServerResponse, status: number, message = 'Not found') {
  response.writeHead(status, { 'content-type': 'application/json' })
  response.end(JSON.stringify({ type: 'error', error: { type: 'api_error', message } }))
}

async function answer(
  response: ServerResponse,
  step: Step & { signature: string },
  model: string,
  number: number,
) {
  const send = (type: string, data?: object) =>
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`)
  const usage = { input_tokens: 1, output_tokens: 1 }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  send('message_start', {
    message: { id: `msg_${number}`, type: 'message', role: 'assistant', model, content: [], usage },
  })
  for (const [index, { start, deltas }] of blocksOf(step, number).entries()) {
    send('content_block_start', { index, content_block: start })
    for (const delta of deltas) {
      if (response.destroyed) return
      send('content_block_delta', { index, delta })
      if (step.pauseMs) await wait(step.pauseMs)
    }
    if (step.end === 'cut') response.socket?.end()
    if (step.end) return
    send('content_block_stop', { index })
  }
  send('message_delta', {
    delta: { stop_reason: step.stopReason ?? (step.tools ? 'tool_use' : 'end_turn') },
    usage,
  })
  send('message_stop')
  response.end()
}

function blocksOf({ think, text, tools = [], signature }: Step & { signature: string }, number: number) {
  const blocks: { start: object; deltas: object[] }[] = []
  if (think) {
    blocks.push({
      start: { type: 'thinking', thinking: '' },
      deltas: [
        { type: 'thinking_delta', thinking: think },
        { type: 'signature_delta', signature },
      ],
    })
  }
  if (text) {
    blocks.push({
      start: { type: 'text', text: '' },
      deltas: text.split(/(?<= )/).map((word) => ({ type: 'text_delta', text: word })),
    })
  }
  for (const [index, [name, input]] of tools.entries()) {
    blocks.push({
      start: { type: 'tool_use', id: `toolu_${number}_${index}`, name, input: {} },
      deltas: [{ type: 'input_json_delta', partial_json: JSON.stringify(input) }],
    })
  }
  return blocks
}
