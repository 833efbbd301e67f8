/*
 * Runs whole turns of the agent against a scripted service and checks the reply, the pushes to the
 * window and the requests that the service got. service.play takes the steps of the model and
 * returns a script, which travels inside the question given to agent.ask. The tests cover a full
 * turn with tools and a subagent, then the detours: an unknown session, refused thinking, a
 * structured result and a very long tool result. They share one agent, and the exact counts of
 * requests hold only if its list starts empty in each test.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { createUuid } from '../../host'
import { agentHomeFolder } from '../home'
import { quietSignals } from '../runner'
import { KEY, withRealAgent } from '../testing/real-agent'

const agent = withRealAgent()

/**
 * As JSON, so that toContain finds a text at any depth of the body. Quotes and line breaks are
 * escaped in it.
 */
const lastRequest = () => JSON.stringify(agent.service.requests.at(-1)?.body)

/**
 * The first two messages are a history that no session of the agent holds; the last one is the
 * question.
 */
const followUp = (question: string) => ({
  messages: [
    { role: 'user' as const, content: 'The stored question' },
    { role: 'assistant' as const, content: 'The stored answer' },
    { role: 'user' as const, content: question },
  ],
})

test('a turn pushes its tasks, reasoning and text', async () => {
  const { service } = agent
  const todos = [{ content: 'Read', status: 'in_progress', activeForm: 'Reading' }]
  const subagent = { subagent_type: 'doc-reader', description: 'Read it', model: 'opus', prompt: 'Read.' }
  const script = service.play(
    { think: 'A plan.', text: 'I will read it.', tools: [['TodoWrite', { todos }]] },
    { tools: [['Agent', subagent]] },
    { text: '# Summary of it' },
  )
  const first = await agent.ask(`Sum it up ${script}`)
  // The texts of the first and last step are joined by a blank line, while the step without text
  // adds none. The reasoning also takes in the subagent's description, "Read it".
  expect(first).toMatchObject({
    text: 'I will read it.\n\n# Summary of it',
    reasoning: 'A plan.\n\nRead it',
    toolCalls: [
      { name: 'TodoWrite', input: { todos }, status: 'completed' },
      { name: 'Agent', status: 'completed' },
    ],
  })
  // The pieces put together must equal the reply's text, the blank line between the steps
  // included.
  expect(
    agent
      .pushes('chat:progress')
      .map(({ message }) => message)
      .join(''),
  ).toBe(first.text)
  expect(agent.pushes('chat:thinking').at(-1)?.fullReasoning).toBe(first.reasoning)
  expect(agent.pushes('chat:task-state').at(-1)?.tasks).toMatchObject([
    { id: 'todo:0', name: 'Read', status: 'running' },
    { kind: 'subagent', name: 'Read it', status: 'completed' },
  ])
  // The subagent asks for the model opus, yet no request may name another model than the chosen
  // service's.
  for (const { headers, body } of service.requests) {
    expect([body.model, headers['x-api-key'], headers.authorization]).toEqual([
      'lantern',
      KEY,
      `Bearer ${KEY}`,
    ])
  }
  expect(lastRequest()).toContain('Use the built-in TodoWrite tool for non-trivial')

  expect(agent.processIds()).toEqual([])
  expect(agent.proxied).toEqual([])
})

// One id is well formed but belongs to no session; the other would read as an option if it reached
// a command line unchecked.
test.each([createUuid(), '--version'])(
  'a chat with the unknown session %s goes on from its messages',
  async (id) => {
    const reply = await agent.ask('', { ...followUp('And then?'), sdkSessionId: id })
    expect(reply.text).toBe('Done.')
    // A different id shows that a new session was opened. The stored answer can then have come
    // only from the messages of the request.
    expect(reply.sdkSessionId).not.toBe(id)
    expect(lastRequest()).toContain('The stored answer')
  },
)

test('a model without thinking is asked once more, without it', async () => {
  const reply = await agent.ask(agent.service.play({ refuseThinking: true, text: 'Plain.' }))
  expect(reply.text).toBe('Plain.')
  // The first request asks for thinking and is refused; the second goes without it, and there is
  // no third.
  expect(agent.service.requests.map(({ body }) => Boolean(body.thinking))).toEqual([true, false])
})

test('a structured result costs one request and leaves no session, and a quiet signal pushes no text', async () => {
  const sessionFiles = () =>
    readdirSync(agentHomeFolder(), { recursive: true }).filter((name) => /jsonl$/.test(`${name}`))
  // Only files added after this point count, since earlier tests have left sessions of their own.
  const before = sessionFiles()
  const schema = { type: 'object', properties: { path: { type: 'string' } }, required: ['path'] }
  const result = { path: '/reboot' }
  // answerWithAgent takes the id out of this set again when a turn with an outputFormat ends, so
  // nothing stays behind for later tests.
  quietSignals.add(agent.signalId)
  const reply = await agent.ask(
    agent.service.play({ text: 'Here.', tools: [['StructuredOutput', result]] }),
    {
      outputFormat: { type: 'json_schema', schema },
    },
  )
  expect(reply.structuredOutput).toEqual(result)
  // The call of StructuredOutput must end the turn. Sending its result back to the model would
  // make a second request.
  expect(agent.service.requests).toHaveLength(1)
  // Sessions of earlier tests may just be removed, since no library holds their chats.
  expect(sessionFiles().filter((name) => !before.includes(name))).toEqual([])
  expect(agent.window.pushes).toEqual([])
})

test('the largest page of a document reaches the model whole', async () => {
  // A line has 10 characters, so this makes 4999 × 10 + 7 = 49,997, just under the 50,000 asked
  // for below. As JSON the quotes and line breaks make it longer, so a limit applied to the
  // escaped text would cut off THE-END.
  const content = `${'A "line".\n'.repeat(4999)}THE-END`
  await agent.ask(
    agent.service.play(
      { tools: [['mcp__sivu_docs__doc_create', { fileName: 'long.txt', content }]] },
      { tools: [['mcp__sivu_docs__doc_read', { fileName: 'long', maxChars: 50_000 }]] },
    ),
  )
  expect(agent.service.toolResults().at(-1)?.text).toContain('THE-END')
})
