/*
 * Runs `sendQuestion` against a fake host, and checks what reaches the service and what is
 * reported as left out. The host records a request first and then lets `refuse` decide about it,
 * so a test can play a model with a certain limit. `ask` returns the question together with its
 * omissions; a test that puts it into the next `earlier` checks that the limit is remembered.
 * Within a test `requests` keeps growing over several calls, while `omissions` starts empty with
 * each call.
 */
import { beforeEach, expect, test } from 'vitest'
import { CodedError, toSentError } from '../../../base/errors/coded-error'
import type { StreamChatRequest } from '../../../bridge/ai'
import { normalizeQARetrievalSettings } from '../../common/ai-services'
import { fakeHost } from '../../dev/fake-host'
import { ChatRun } from '../run'
import type { ChatMessage, ChatMode, Omission } from '../types'
import type { Question } from './request'
import { sendQuestion } from './send'

let requests: StreamChatRequest[]
/** Returns the refusal of a request, or undefined for one that is answered. */
let refuse: (request: StreamChatRequest) => Error | undefined
let omissions: Omission[]

beforeEach(() => {
  requests = []
  omissions = []
  refuse = () => undefined
})

/**
 * 30,000 characters, well above the 10,000 at which the tests of documents refuse.
 */
const TEXT = 'whale '.repeat(5000)
const tooLong = new CodedError('requestTooLong', {})
const tooLarge = new CodedError('requestTooLarge', {})
const refused = new CodedError('serviceRefused', { status: 400 })

/**
 * The 3,000 bytes of the large picture become 4,000 characters of base64, the single byte of
 * others 4. A null stands for a file that cannot be read.
 */
const { host } = fakeHost({
  'app.actionTrack': () => undefined,
  'file.readFileUint8': (path) =>
    path === '/elsewhere.png' ? null : new Uint8Array(path === '/large.png' ? 3000 : 1),
  'plugin.getDocumentContext': ({ fileId }) => {
    const text = fileId === 'note' ? TEXT.slice(0, 2000) : TEXT
    return { success: true, data: { fileId, fileName: '', text, fullLength: text.length, truncated: false } }
  },
  'agent.streamChat': (request) => {
    // Recorded before `refuse` is asked, so refused requests count too, and `requests.at(-1)` is
    // the current one inside `refuse`.
    requests.push(request)
    const error = refuse(request)
    if (error) return { success: false, error: toSentError(error) }
    const answer = { signalId: 'chat', mode: 'service', scene: 'global_chat', message: 'Yes' } as const
    return { success: true, data: { ...answer, success: true, text: 'Yes' } }
  },
})

const say = (role: ChatMessage['role'], messageId: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  role,
  messageId,
  content: messageId,
  ...more,
})

/** Returns the question as it is stored, with what was not sent. */
async function ask(
  earlier: readonly ChatMessage[],
  more: Partial<ChatMessage> = {},
  modelId = 'small',
  mode: ChatMode = 'service',
): Promise<ChatMessage> {
  // The id is the same in each call, so tests that store several questions rename them.
  const message = say('user', 'now', more)
  const run = new ChatRun({
    chatId: 'chat',
    questionId: message.messageId,
    scope: { scene: 'global_chat' },
    mode,
    isListed: false,
  })
  const question: Question = {
    message,
    earlier,
    serviceId: 'own',
    modelId,
    services: [],
    retrieval: normalizeQARetrievalSettings(undefined),
    workspacePathOf: () => undefined,
    refuseImage: () => {},
    // A later report replaces the earlier one, as `sendQuestion` reports again after a retry or
    // before it throws.
    reportOmissions: (reported) => {
      omissions = reported
    },
  }
  // Nothing is reported when the first request is complete, so the list of the previous call would
  // otherwise remain.
  omissions = []
  await sendQuestion(host, run, question)
  // Not reached when sending fails. Tests of a refusal read the shared `omissions` instead.
  return { ...message, omissions }
}

const sent = () => requests.at(-1)?.messages.map(({ content }) => content)
const sentText = () => requests.at(-1)?.contextPayload?.fileContexts?.[0]?.content.length ?? 0

const chat = ['One', 'Two', 'Three'].flatMap((text) => [say('user', text), say('assistant', `${text}!`)])
const document = { fileId: 'whale', fileName: 'Whales', path: '/whale.pdf', workspaceId: 'first' }
const photo = { fileId: 'photo', fileName: 'Photo.png', path: '/photo.png', workspaceId: 'first' }
const passage = {
  type: 'text',
  id: 'p',
  title: 'Passage',
  classify: 'text',
  preview: 'It …',
  text: 'It swims',
} as const

// Requests that are too long

test('what was left out of a long chat is left out again for the same model only', async () => {
  // Six earlier messages and the question make seven. Without the first four, three remain and are
  // accepted.
  refuse = ({ messages }) => (messages.length > 4 ? tooLong : undefined)
  const question = { ...(await ask(chat)), messageId: 'Four', content: 'Four' }
  expect(sent()).toEqual(['Three', 'Three!', 'now'])
  expect(omissions).toMatchObject([{ kind: 'earlierMessages', count: 4 }])

  refuse = () => undefined
  const longer = [...chat, question, say('assistant', 'Four!')]
  await ask(longer)
  expect(sent()).toEqual(['Three', 'Three!', 'Four', 'Four!', 'now'])
  // Now the chat begins with 'Three'. Leaving out four messages by count would drop everything up
  // to 'Four!', so the place has to come from the stored `firstSentId`.
  await ask(longer.slice(4))
  expect(sent(), 'also after the others were deleted').toEqual(['Three', 'Three!', 'Four', 'Four!', 'now'])
  // The omission names 'own/small', so 'own/large' gets the eight earlier messages and the
  // question.
  await ask(longer, {}, 'large')
  expect(sent()).toHaveLength(9)
})

test('a question that is too long itself does not cost the chat its memory', async () => {
  const pasted = 'x'.repeat(5000)
  refuse = ({ messages }) => (JSON.stringify(messages).includes(pasted) ? tooLong : undefined)
  await expect(ask(chat, { content: pasted })).rejects.toThrow(tooLong.message)
  // The failed call has left a `refusedQuestion` in `omissions`, by which `historyOf` drops this
  // question for the same model.
  const question = say('user', 'pasted', { content: pasted, omissions })
  await ask([...chat, question])
  expect(sent()).toEqual([...chat.map(({ content }) => content), 'now'])
  // `historyOf` takes the question out before `composeRequest` counts what it leaves out, so this
  // is not reported again.
  expect(omissions).toEqual([])

  refuse = () => undefined
  await ask([...chat, question], {}, 'large')
  expect(sent()).toContain(pasted)
})

test('a document is shortened until the model accepts it, and stays so for the next question', async () => {
  refuse = ({ contextPayload }) =>
    (contextPayload?.fileContexts?.[0]?.content.length ?? 0) > 10_000 ? tooLong : undefined
  const question = await ask([], { contextFiles: [document] })
  // Two refusals and one success. The lower bound below makes sure that the text isn't cut much
  // further than the model needs.
  expect(requests).toHaveLength(3)
  expect(sentText()).toBeGreaterThan(5000)
  expect(omissions).toMatchObject([{ kind: 'shortened', sentChars: sentText(), totalChars: TEXT.length }])
  await ask([question, say('assistant', 'Yes')])
  // A single further request: the first attempt already has the shortened length.
  expect(requests).toHaveLength(4)

  // With a model that refuses everything, the attempts must end with its error and not go on
  // forever.
  refuse = () => tooLong
  await expect(ask([], { contextFiles: [document] })).rejects.toThrow(tooLong.message)
})

test('a shortened document keeps its length beside one that is sent whole', async () => {
  const textChars = () =>
    requests.at(-1)?.contextPayload?.fileContexts?.reduce((sum, { content }) => sum + content.length, 0) ?? 0
  refuse = () => (textChars() > 10_000 ? tooLong : undefined)
  const contextFiles = [document, { ...document, fileId: 'note', fileName: 'Note' }]
  let earlier = [await ask([], { contextFiles })]
  const first = textChars()
  // Several rounds, because a limit that shrinks a little with each question would show only in
  // the sum.
  for (const id of ['a', 'b', 'c'])
    earlier = [...earlier, say('assistant', id), { ...(await ask(earlier)), messageId: `${id}?` }]
  expect(textChars()).toBe(first)
})

test('a picture that is too large is left out, and not the short chat before it', async () => {
  // The content is an array while a picture is attached and a plain string without one, so this
  // refuses just the picture.
  refuse = ({ messages }) => (typeof messages.at(-1)?.content === 'string' ? undefined : tooLong)
  await ask(chat, { contextFiles: [photo] })
  expect(requests).toHaveLength(2)
  expect(sent()).toHaveLength(7)
  expect(omissions).toMatchObject([{ kind: 'refusedImage' }])
})

test('the largest picture is left out when a gateway refuses the size, and nothing else', async () => {
  // The chat is made long so that leaving out earlier messages would also save much, though only
  // the picture is to blame.
  const long = chat.map((message) => ({ ...message, content: message.content.padEnd(1000) }))
  const large = { ...photo, fileId: 'large', path: '/large.png' }
  refuse = ({ messages }) => (JSON.stringify(messages.at(-1)).length > 4000 ? tooLarge : undefined)
  const question = await ask(long, { contextFiles: [large, photo] })
  expect(requests).toHaveLength(2)
  expect(sent()).toHaveLength(7)
  // The text and the small photo remain.
  expect(sent()?.at(-1)).toHaveLength(2)
  expect(omissions).toMatchObject([{ kind: 'refusedImage', fileId: 'large', isTooLarge: true }])
  await ask([...long, question, say('assistant', 'Yes')])
  expect(requests, 'the large picture is not sent again').toHaveLength(3)
  expect(sent()).toHaveLength(9)
})

test('a long request that is refused without a reason is tried once with less', async () => {
  const long = chat.map((message) => ({ ...message, content: message.content.padEnd(1000) }))
  // The current request is already counted, so only the first one is refused.
  refuse = () => (requests.length < 2 ? refused : undefined)
  await ask(long)
  expect(sent()).toHaveLength(3)
  expect(omissions).toHaveLength(1)

  requests = []
  refuse = () => refused
  await expect(ask(long)).rejects.toThrow(refused.message)
  expect(requests).toHaveLength(2)
  // The second attempt had reported fewer messages. As it failed too, `sendQuestion` reports the
  // omissions of the first attempt again, here none.
  expect(omissions, 'the length was not the reason').toEqual([])
  await expect(ask(chat)).rejects.toThrow(refused.message)
  // One more than before: a short chat is not tried again.
  expect(requests).toHaveLength(3)
})

// What belongs to a question

test('a question refers to the passages and pictures of the last one that had some', async () => {
  const first = say('user', 'Explain this', { contextFiles: [photo], contextItems: [passage] })
  const earlier = [first, say('assistant', 'It is a whale.')]
  await ask(earlier)
  const question = [{ type: 'text', text: 'now' }, { type: 'image_url' }]
  expect(sent()?.at(-1)).toMatchObject(question)
  expect(requests[0]?.contextPayload?.textContexts).toEqual(['It swims'])
  // Its own passage replaces the earlier passage and also the earlier picture, so the content is a
  // plain string again.
  await ask(earlier, { contextItems: [{ ...passage, text: 'It sings' }] })
  expect(sent()?.at(-1)).toBe('now')
  expect(requests[1]?.contextPayload?.textContexts).toEqual(['It sings'])

  // The host returns null for this path, so a picture that was still looked for would be reported
  // as `unreadableImage`.
  const elsewhere = { ...photo, path: '/elsewhere.png', isOnOtherComputer: true }
  await ask([say('user', 'Explain this', { contextFiles: [elsewhere] }), ...chat])
  expect(omissions, 'a picture on another computer is not missed in each question').toEqual([])

  // The passage goes only together with the question that owns it, so both earlier messages are
  // dropped.
  refuse = ({ contextPayload }) => (contextPayload ? tooLong : undefined)
  await ask(earlier)
  expect(sent(), 'a passage that is too long for this model does not end the chat').toEqual(['now'])
  expect(omissions).toMatchObject([{ kind: 'earlierMessages', count: 2 }])

  refuse = ({ messages }) => (typeof messages.at(-1)?.content === 'string' ? undefined : refused)
  const withoutPicture = await ask(earlier)
  expect(omissions).toMatchObject([{ kind: 'refusedImage', fileId: 'photo' }])
  const count = requests.length
  await ask([...earlier, withoutPicture, say('assistant', 'Yes')])
  expect(requests, 'the model has refused it before').toHaveLength(count + 1)
})

test('an agent gets earlier passages and pictures with their own question, in case it has no session', async () => {
  const first = say('user', 'Explain this', { contextFiles: [photo], contextItems: [passage] })
  await ask([first, say('assistant', 'It is a whale.')], {}, 'small', 'agent')
  const [question, , last] = requests[0]?.messages ?? []
  expect(question).toMatchObject({
    content: [{ type: 'text', text: 'Explain this' }, { type: 'image_url' }],
    passages: ['It swims'],
  })
  expect(last?.content).toBe('now')
  // The passage is already in the history, so `composeRequest` keeps it out of the context and it
  // isn't sent twice.
  expect(requests[0]?.contextPayload).toBeUndefined()
})

test('a passage that is longer than the context is shortened, and a line says so', async () => {
  await ask([], { contextItems: [{ ...passage, text: TEXT.repeat(2) }] })
  const length = requests[0]?.contextPayload?.textContexts?.[0]?.length
  expect(length).toBeLessThan(30_000)
  // Nothing was refused here: the text is cut before the first request, and the report has the
  // length that was really sent.
  expect(omissions).toMatchObject([{ kind: 'shortened', sentChars: length, totalChars: 60_000 }])
})

test('a chat whose first question was deleted still begins with a question', async () => {
  // The chat now begins with the answer 'One!', before which `toRequestMessages` puts a
  // placeholder question.
  await ask(chat.slice(1))
  expect(requests[0]?.messages.map(({ role }) => role).slice(0, 3)).toEqual(['user', 'assistant', 'user'])
  expect(sent()?.[1]).toBe('One!')
  // The quotes matter, as 'One' alone would also be found in 'One!'.
  expect(JSON.stringify(requests)).not.toContain('"One"')
})

test('a question that was asked again is sent once', async () => {
  const half = [say('user', 'Why?'), say('assistant', 'Bec', { isUnfinished: true })]
  // The incomplete answer 'Bec' goes with its question, since `historyOf` leaves out what follows
  // until the next question.
  await ask([...chat, ...half], { repeatedId: 'Why?' })
  expect(sent()).toEqual([...chat.map(({ content }) => content), 'now'])
  const second = say('user', 'Why? again', { repeatedId: 'Why?' })
  await ask([...half, second, say('assistant', 'Because')])
  expect(sent()).toEqual(['Why? again', 'Because', 'now'])
  // Without an answer to the second attempt, the first stays, as its half answer is all there is.
  await ask([...half, second])
  expect(sent(), 'the second attempt brought nothing').toEqual(['Why?', 'Bec', 'Why? again', 'now'])
})
