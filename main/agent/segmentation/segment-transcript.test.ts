import { readdirSync } from 'node:fs'
import { range } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import type { TranscriptSegmentRequest } from '../../../bridge/ai'
import type { Step } from '../../../tests/stand-ins/agent-service'
import { agentHomeFolder } from '../home'
import { withRealAgent } from '../testing/real-agent'

const agent = withRealAgent()

/** Every request to the model starts a new conversation, so all of them ask for the script's first step. */
function playInOrder(...steps: Step[]) {
  let request = 0
  // A request beyond the script gets this text instead of an error, so a surplus one is noticed
  // through the checks on the number of requests.
  return agent.service.play(() => steps[request++] ?? { text: 'Nothing more is expected.' })
}

async function segment(texts: string[], more: Partial<TranscriptSegmentRequest> = {}) {
  // Each text lasts one second, so the third one runs from 2 to 3.
  const rawPayload = { transcription: texts.map((text, start) => ({ start, end: start + 1, text })) }
  const reply = await agent.requests['agent.segmentTranscript']({
    serviceId: 'stand-in',
    signalId: agent.signalId,
    rawPayload,
    ...more,
  })
  if (!reply.success) throw new Error(reply.error.message)
  return reply.data
}

const structured = (...subtitleGroups: [startIndex: number, endIndex: number, text: string][]): Step => ({
  tools: [
    [
      'StructuredOutput',
      {
        subtitleGroups: subtitleGroups.map(([startIndex, endIndex, text]) => ({
          startIndex,
          endIndex,
          text,
        })),
      },
    ],
  ],
})
/**
 * The body is turned into JSON again, which is why line breaks in the expected text are written as
 * an escaped backslash and n.
 */
const promptOf = (request: number) => JSON.stringify(agent.service.requests[request]?.body)

test('lines are streamed, then replaced by the structured ones, and no session is left', async () => {
  const script = playInOrder(
    { text: '[0-1] Open it\n[2-2] now' },
    structured([0, 0, 'Open'], [1, 2, 'it now.']),
  )
  const result = await segment(['open', 'it', `now ${script}`], { maxCharsPerLine: 12.6 })
  expect(result).toEqual({
    success: true,
    signalId: agent.signalId,
    source: 'raw',
    transcriptItems: [
      { timestamps: { from: '00:00:00,000', to: '00:00:01,000' }, text: 'Open' },
      { timestamps: { from: '00:00:01,000', to: '00:00:03,000' }, text: 'it now.' },
    ],
  })
  expect(agent.pushes('chat:progress').at(-1)).toMatchObject({
    chatId: agent.signalId,
    scene: 'translation',
    fullMessage: '[0-1] Open it\n[2-2] now',
  })
  expect(promptOf(0)).toContain('at most 13 non-space characters')
  expect(promptOf(1)).toContain('Reference draft text from the streaming pass:\\n[0-1] Open it')
  expect(agent.service.requests).toHaveLength(2)
  const files = readdirSync(agentHomeFolder(), { recursive: true, encoding: 'utf8' })
  expect(files.filter((name) => name.endsWith('jsonl'))).toEqual([])
})

test('a transcript that is too long for one request is regrouped all the same', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // With 121 units the run asks for a plan first. That request fails, so the transcript is cut by
  // size, after 80 units. The last step fails too, and the streamed "Two" has to stand in for the
  // structured answer.
  const script = playInOrder(
    { status: 400, message: 'prompt is too long' },
    ...[{ text: '[0-79] One' }, structured([0, 79, 'One'])],
    ...[{ text: '<think>\n[80-120] A draft\n</think>\n[80-120] Two' }, { status: 400, message: 'no tools' }],
  )
  const result = await segment(range(121).map((index) => `${index} ${script}`))
  warn.mockRestore()
  expect(result).toMatchObject({ transcriptItems: [{ text: 'One' }, { text: 'Two' }] })
  const texts = agent.pushes('chat:progress').map(({ fullMessage }) => fullMessage)
  expect(texts.at(-1)).toBe('[0-79] One\n[80-120] Two')
  expect(texts.some((text) => text.includes('too long'))).toBe(false)
})

test.each<[pass: string, unitCount: number, answered: Step[]]>([
  ['plan', 121, []],
  ['streaming', 2, []],
  ['structured', 2, [{ text: '[0-1] One' }]],
])('a cancel in the %s pass ends the run without another request', async (_pass, unitCount, answered) => {
  const script = playInOrder(...answered, { text: 'Well', end: 'hang' })
  const reply = segment(range(unitCount).map((index) => `${index} ${script}`))
  // The answered steps plus the one that hangs, which is the one that the cancel hits.
  const askedRequests = answered.length + 1
  await expect.poll(() => agent.service.requests.length, { timeout: 150_000 }).toBe(askedRequests)
  expect(await agent.stop()).toMatchObject({ data: { interrupted: true } })
  expect(await reply).toEqual({ success: true, aborted: true, signalId: agent.signalId })
  await expect.poll(agent.processIds, { timeout: 150_000 }).toEqual([])
  // Counted again once the processes have ended, so that a request sent after the cancel would
  // show.
  expect(agent.service.requests).toHaveLength(askedRequests)
})

test('without any text there is nothing to ask', async () => {
  await expect(segment([])).rejects.toThrow('No transcript units were available for segmentation.')
})
