/*
 * Sends pushes through a fake host and checks what PushRouter makes of them: events on the event
 * bus, known chat ids and calls of task functions. `route` builds a new router for each use, so
 * remembered ids and download figures don't carry over. The event bus is shared by the tests, so
 * collected messages are emptied and extra listeners removed after each one.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { customEvents, type EventName, eventBus } from '../common/events'
import { fakeHost } from '../dev/fake-host'
import { PushRouter } from './push-router'

const messages: string[] = []
const listener = ({ message }: { message: string }) => messages.push(message)
eventBus.on(customEvents.updateChat, listener)
// Empties the array in place, since the listener keeps pushing to this same one.
afterEach(() => messages.splice(0))

/**
 * By default no conversation is stored, so a chat is known only by its pushes.
 */
function route(hasConversation = (_: string) => false) {
  const { host, push } = fakeHost()
  const tasks = {
    updateFileProgress: vi.fn(),
    addWhisperSegment: vi.fn(),
    endDownload() {},
    completeModelDownload() {},
    failModelDownload() {},
    endCancelledModelDownload() {},
  }
  const router = new PushRouter(host, tasks, hasConversation)
  const pushChat = (message: string, chatId = 'chat', scene = 'global_chat') =>
    push('renderer-message', {
      type: 'chat:progress',
      data: { chatId, scene, message, fullMessage: message },
    })
  return { router, pushChat, push, tasks }
}

// The second message, with line breaks before "Error:", is held back. The third begins with
// "Error:" directly and passes.
test('pieces reach those who listen; an error that a service writes into its text does not', () => {
  const { pushChat } = route()
  for (const message of ['Hello', '\n\nError: overloaded', 'Error: a word like others']) pushChat(message)
  expect(messages).toEqual(['Hello', 'Error: a word like others'])
})

test('requests of chats are known by their ids, translations are not', () => {
  const { router, pushChat } = route((chatId) => chatId === 'stored')
  pushChat('', 'translation', 'translation')
  // These are 501 ids, one more than the router remembers, so "chat 500" pushes out "chat 0".
  for (let index = 0; index <= 500; index++) pushChat('', `chat ${index}`)
  const ids = ['translation', 'chat 0', 'chat 1', 'chat 500', 'stored']
  // The order of the ids matters. Asking for "stored" remembers it and thereby drops "chat 1",
  // which has been checked by then.
  expect(ids.filter(router.isChatSignal)).toEqual(['chat 1', 'chat 500', 'stored'])
})

const piece = { fileId: 'f', signalId: 's', translateId: 't' }

// Each row holds a push, its data and all events expected from it. A missing `fullMessage` is
// filled from a text `message`, a message that isn't text skips the stream event, and an unknown
// type gives no event.
test.each<[string, unknown, Partial<Record<EventName, unknown>>]>([
  ['chat:thinking', { chatId: 'c', scene: 'other' }, { 'update:chat:thinking': { chatId: 'c' } }],
  [
    'translate:progress',
    { ...piece, message: 'Hi' },
    {
      'translate:stream': { ...piece, message: 'Hi', fullMessage: 'Hi' },
      'translate:progress': { ...piece, message: 'Hi' },
    },
  ],
  ['translate:progress', { message: { index: 1 } }, { 'translate:progress': { message: { index: 1 } } }],
  ['tts:progress', { signalId: 's' }, { 'tts:progress': { signalId: 's' } }],
  ['model-download:completed', { modelValue: 'm' }, { 'model:download:completed': { modelValue: 'm' } }],
  [
    'from-translate-window',
    { type: 'show-setting', data: { tab: 'proxy' } },
    { 'show:setting': { tab: 'proxy' } },
  ],
  ['from-translate-window', { type: 'update-translate-history', data: 1 }, { 'update:translate:history': 1 }],
  ['from-translate-window', { type: 'other', data: 1 }, {}],
])('the push %s %j becomes its events', (type, data, expected) => {
  const events: Record<string, unknown> = {}
  // Listens to every event, so that an unexpected one fails the test too. `on` returns the
  // function that removes the listener.
  for (const name of Object.values(customEvents)) {
    onTestFinished(eventBus.on(name as EventName, (payload) => Object.assign(events, { [name]: payload })))
  }
  route().push('renderer-message', { type, data })
  expect(events).toEqual(expected)
})

test('a video download reports once, and not at all when a chat has started it', () => {
  const { pushChat, push, tasks } = route()
  // Sends the same figures by both channels, which name the id differently: `uuid` in the plugin's
  // event, `signalId` in the host's push.
  const report = (uuid: string, speed: string) => {
    push('plugin-event:Ytdlp', { type: 'download:progress', data: { uuid, percentage: 12, speed } })
    push('renderer-message', { type: 'ytdlp:progress', data: { signalId: uuid, percentage: 12, speed } })
  }
  // Makes the id known as a chat's first, so the report about "chat" reaches no task.
  pushChat('', 'chat')
  report('chat', 'fast')
  report('task', 'fast')
  report('task', 'slow')
  // Four pushes about "task" leave two calls: the second of each pair repeats the figures, and the
  // new speed counts as a change.
  expect(tasks.updateFileProgress.mock.calls).toMatchObject([
    [{ signalId: 'task', progress: { speed: 'fast' } }, 'linkParse'],
    [{ signalId: 'task', progress: { speed: 'slow' } }, 'linkParse'],
  ])
})
