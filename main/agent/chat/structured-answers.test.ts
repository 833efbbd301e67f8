/*
 * Puts questions that demand an answer in a JSON schema to the agent, while a scripted service
 * plays the model. askForScore places the script in the question, and the tests compare the reply
 * with the number of requests that the service got. That number tells whether the agent asked
 * again or gave up.
 */
import { expect, test } from 'vitest'
import type { Step } from '../../../tests/stand-ins/agent-service'
import { withRealAgent } from '../testing/real-agent'

const agent = withRealAgent()

const schema = { type: 'object', properties: { score: { type: 'number' } }, required: ['score'] }

const askForScore = (...steps: Step[]) =>
  agent.requests['agent.streamChat']({
    serviceId: 'stand-in',
    messages: [{ role: 'user', content: `How good? ${agent.service.play(...steps)}` }],
    signalId: agent.signalId,
    outputFormat: { type: 'json_schema', schema },
  })

/**
 * A step in which the model hands over its result as a call of the tool StructuredOutput, not as
 * text.
 */
const result = (input: object): Step => ({ tools: [['StructuredOutput', input]] })

test('a result that breaks the schema is asked for again', async () => {
  const reply = await askForScore(result({ score: 'high' }), result({ score: 1 }))
  expect(reply).toMatchObject({ success: true, data: { structuredOutput: { score: 1 } } })
  expect(agent.service.requests).toHaveLength(2)
})

test.each(['```json\n{"score":1}\n```', 'I cannot do that.'])(
  'text in place of a result comes back after one request: %j',
  async (text) => {
    // Nine equal replies are more than are used, so the script does not run out and a needless
    // repeat shows in the count.
    expect(await askForScore(...Array(9).fill({ text }))).toMatchObject({ success: true, data: { text } })
    expect(agent.service.requests).toHaveLength(1)
    expect(agent.window.pushes).toEqual([])
  },
)

// The number is how many requests the service gets before the agent gives up.
test.each<[string, Step, number]>([
  ['a result that always breaks the schema', result({ grade: 1 }), 5],
  ['text that ends at the token limit', { text: '{"score":', stopReason: 'max_tokens' }, 4],
  ['a refusal', { text: 'No.', stopReason: 'refusal' }, 1],
])('%s is an unusable answer, not a failed service', async (_name, step, requestCount) => {
  const reply = await askForScore(...Array(9).fill(step))
  expect(reply).toMatchObject({ success: false, error: { code: 'unusable-answer' } })
  expect(agent.service.requests).toHaveLength(requestCount)
  expect(agent.processIds()).toEqual([])
})

test('a refused request is no answer at all', async () => {
  const reply = await askForScore({ status: 429, message: 'Slow down' })
  expect(reply).toMatchObject({
    success: false,
    error: {
      message: expect.stringMatching(/^Provider request failed \(429\): .*Slow down/),
      reason: { code: 'serviceRefused' },
    },
  })
  expect(reply).not.toHaveProperty('data')
})
