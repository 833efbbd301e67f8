/*
 * Feeds raw SDK messages through parseSdkMessage into an AnswerRecorder, the same path that
 * AgentRun uses, but without a process. The small builders make stream events, whole messages and
 * task notices. The tests then compare the answer that the recorder has filled in and the task
 * lists that it has announced.
 */
import { expect, test } from 'vitest'
import { AnswerRecorder } from './answer-recorder'
import { parseSdkMessage } from './sdk-messages'
import type { AssistantMessage, MessageEvent } from './types'

function record(sdkMessages: unknown[]) {
  const message: AssistantMessage = {
    id: '',
    role: 'assistant',
    content: '',
    reasoning: '',
    createdAt: '',
    isStreaming: true,
    toolCalls: [],
  }
  const events: MessageEvent[] = []
  const recorder = new AnswerRecorder(message, (event) => events.push(event))
  for (const event of sdkMessages.flatMap(parseSdkMessage)) recorder.handleParsedEvent(event)
  // The recorder changes `message` in place, so it holds the final answer once the loop is done.
  return {
    message,
    taskLists: events.flatMap((event) => (event.type === 'message:tasks' ? [event.tasks] : [])),
  }
}

const stream = (event: object) => ({ type: 'stream_event', event })
const delta = (delta: object) => stream({ type: 'content_block_delta', delta })
const piece = (text: string) => delta({ type: 'text_delta', text })
const whole = (...content: object[]) => ({ type: 'assistant', message: { content } })
/**
 * The task id is the same each time, so successive notices concern one subagent.
 */
const notice = (subtype: string, fields: object) => ({ type: 'system', subtype, task_id: 't', ...fields })
const start = stream({ type: 'message_start' })
/**
 * Sends the input in pieces cut after each "}". The brace in "Read {a}" thus ends a piece in the
 * middle of a string, before its item is complete. The whole call at the end carries no input, so
 * the items can come only from the pieces.
 */
const todoCall = (id: string, ...statuses: string[]) => [
  stream({ type: 'content_block_start', content_block: { type: 'tool_use', id, name: 'TodoWrite' } }),
  ...JSON.stringify({ todos: statuses.map((status) => ({ content: 'Read {a}', status })) })
    .split(/(?<=})/)
    .map((partial_json) => delta({ type: 'input_json_delta', partial_json })),
  whole({ type: 'tool_use', id, name: 'TodoWrite' }),
]

// Streamed text that a whole message repeats must count once: "a b", not "a ba b". Between two
// messages only the missing line breaks are added, so "a\n" and "# b" are joined by one more. A
// progress note with an unchanged description is likewise written once.
test.each<[string, unknown[], Partial<AssistantMessage>]>([
  [
    'a stream and its repeat',
    [piece('a'), piece(' '), piece('b'), whole({ type: 'text', text: 'a b' })],
    { content: 'a b' },
  ],
  [
    'whole messages alone',
    [whole({ type: 'thinking', thinking: 't' }, { type: 'text', text: 'a' })],
    { content: 'a', reasoning: 't' },
  ],
  ['two messages', [start, piece('a\n'), start, piece('#'), piece(' b')], { content: 'a\n\n# b' }],
  [
    'an error of the service',
    [{ ...whole({ type: 'text', text: 'API Error' }), error: 'unknown' }],
    { content: '' },
  ],
  [
    'malformed messages',
    [null, [], { type: 'assistant' }, stream({ type: 'content_block_delta' })],
    { content: '' },
  ],
  [
    'progress between thoughts',
    [
      notice('task_started', { description: 'Read' }),
      notice('task_progress', { description: 'Read' }),
      delta({ type: 'thinking_delta', thinking: 't' }),
    ],
    { reasoning: 'Read\n\nt' },
  ],
  [
    'the result of an unknown call',
    [
      {
        type: 'user',
        message: { content: [{ type: 'tool_result', tool_use_id: 'x', content: 'No', is_error: true }] },
      },
    ],
    {
      toolCalls: [
        {
          id: 'x',
          name: 'unknown',
          input: {},
          inputBuffer: '',
          status: 'error',
          output: 'No',
          isError: true,
        },
      ],
    },
  ],
])('%s', (_name, sdkMessages, expected) => {
  // Compares only the fields that a case names.
  expect(record(sdkMessages).message).toMatchObject(expected)
})

test('the task list is announced when it changes, with the to-do items before the subagents', () => {
  const { taskLists } = record([
    ...todoCall('a', 'completed', 'in_progress', 'pending'),
    ...todoCall('b', 'completed', 'in_progress', 'pending'),
    notice('task_started', { description: 'Check' }),
    notice('task_notification', { summary: 'Gave up', status: 'stopped' }),
    ...todoCall('c', 'completed'),
  ])
  // One list each comes from call "a", the start of the subagent, its end and call "c". Call "b"
  // repeats the items of "a" and announces nothing.
  expect(taskLists).toHaveLength(4)
  // The first list already has all three items, so no partial list was announced while the pieces
  // arrived.
  expect(taskLists[0]?.map(({ status }) => status)).toEqual(['completed', 'running', 'pending'])
  // The single item of "c" replaces the earlier three, while the stopped subagent stays in the
  // list with status "error".
  expect(taskLists[3]).toEqual([
    { id: 'todo:0', kind: 'todo', name: 'Read {a}', status: 'completed' },
    { id: 'subagent:t', kind: 'subagent', name: 'Check', summary: 'Gave up', status: 'error' },
  ])
})
