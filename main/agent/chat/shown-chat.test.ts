// What the agent gets of a chat that the window has stored, and then sends along with each question.
import { readdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { ChatRequestMessage, StreamChatRequest } from '../../../bridge/ai'
import {
  type AgentServiceStandIn,
  type Step,
  startAgentService,
} from '../../../tests/stand-ins/agent-service'
import { createUuid, getAppPaths } from '../../host'
import { ask as askLibrary } from '../../library/testing/ask'
import { createService } from '../../plugins'
import { scriptedPlugin } from '../../plugins/requests/testing/scripted-plugin'
import { agentHomeFolder } from '../home'
import { KEY, withRealAgent } from '../testing/real-agent'

const agent = withRealAgent()
const { operations } = scriptedPlugin('Ytdlp')
let other: AgentServiceStandIn

beforeAll(async () => {
  other = await startAgentService()
  await createService({ name: 'Other', apiKey: KEY, sdkBaseURL: other.url, models: [{ id: 'lantern' }] })
  return () => other.stop()
})

/**
 * Plays the part of the window: it stores the whole list of messages after each change and hands
 * the session id of the last reply back with the next question. The agent can thus compare the
 * stored chat with its session.
 */
class ShownChat {
  #messages: ChatRequestMessage[] = []
  #sdkSessionId: string | undefined
  readonly #id = createUuid()

  /**
   * The question is stored before the agent is asked, and the answer afterwards. A failure is
   * returned instead of thrown, so a test can go on with the same chat.
   */
  async ask(question: string, steps: Step[] = [{ text: 'Done.' }], more: Partial<StreamChatRequest> = {}) {
    await this.add('user', `${question} ${agent.service.play(...steps)}`)
    const request = {
      signalId: this.#id,
      messages: this.#messages,
      sdkSessionId: this.#sdkSessionId,
      ...more,
    }
    const reply = await agent.ask('', request).catch((error: Error) => error)
    // The answer comes from the last progress push and not from the reply, because a failed turn
    // has no reply but may have shown text. Without a push the answer is empty and gets a new id.
    const last = agent.pushes('chat:progress').at(-1)
    await this.add('assistant', last?.fullMessage ?? '', last?.messageId)
    // After a failed turn the earlier session id stays and is sent with the next question.
    if (!(reply instanceof Error)) this.#sdkSessionId = reply.sdkSessionId ?? this.#sdkSessionId
    return reply
  }

  add = (role: 'user' | 'assistant', content: string, messageId = createUuid()) =>
    this.#store([...this.#messages, { role, content, messageId }])

  async deleteOldest() {
    await this.#store(this.#messages.slice(1))
    // #sdkSessionId stays set, so the next question still names the session that the agent has
    // been told to forget.
    await agent.requests['agent.forgetChat']({ signalId: this.#id })
  }

  #store(messages: ChatRequestMessage[]) {
    this.#messages = messages
    const chat = { chatId: this.#id, name: '', updateTime: 1, chatMessages: messages }
    return askLibrary('conversation.saveGlobalConversations', [chat])
  }
}

/** The calls of tools are no part of the shown chat, so only a resumed session contains them. */
const withToolCall = (content = 'CALLED'): Step[] => [
  {
    think: 'Hm.',
    tools: [['TodoWrite', { todos: [{ content, status: 'completed', activeForm: 'Calling' }] }]],
  },
  { text: 'The first answer.' },
]

/**
 * JSON escapes line breaks, so .* in the patterns reaches across messages and one pattern can
 * check their order.
 */
const sent = ({ requests } = agent.service) => JSON.stringify(requests.at(-1)?.body.messages)

test('a session is resumed only while the chat shows what it holds', async () => {
  const chat = new ShownChat()
  await chat.ask('The first question', withToolCall())
  await chat.ask('The second question')
  expect(sent()).toMatch(/The first question.*CALLED.*The first answer.*The second question/)
  expect(sent()).not.toContain('Legacy conversation context')

  await chat.deleteOldest()
  await chat.ask('The third question')
  expect(sent()).toMatch(/The first answer.*The second question.*The third question/)
  expect(sent()).not.toMatch(/The first question|CALLED/)

  // These two messages never reached the session. The single match for the third question below
  // shows that the shown chat replaces the old session and is not added to it.
  await chat.add('user', 'A question in normal mode')
  await chat.add('assistant', 'A plain answer')
  await chat.ask('The fourth question')
  expect(sent()).toMatch(/A question in normal mode.*A plain answer.*The fourth question/)
  expect(sent().match(/The third question/g)).toHaveLength(1)
})

test('a session goes on that an earlier version has recorded for the library', async () => {
  const chat = new ShownChat()
  await chat.ask('The first question', withToolCall())
  const records = join(agentHomeFolder(), 'projects')
  // Moves the record to a project folder of another name, so it is no longer where the first turn
  // has put it.
  renameSync(join(records, readdirSync(records)[0] ?? ''), join(records, '-a-library'))
  await chat.ask('The second question')
  expect(sent()).toMatch(/The first question.*CALLED.*The first answer.*The second question/)
  await chat.ask('The third question')
  expect(sent()).toMatch(/The first question.*CALLED.*The second question.*The third question/)
})

test('the agent knows the half of an answer that was cut off', async () => {
  const chat = new ShownChat()
  await chat.ask('The first question', withToolCall())
  // The cut turn is never stored as complete, so the next question starts from the shown chat: the
  // half answer is there, but CALLED is not.
  await chat.ask('The second question', [{ text: 'Half an answer', end: 'cut' }])
  await chat.ask('Continue')
  expect(sent()).toMatch(/The first answer.*The second question.*Half an answer.*Continue/)
  expect(sent()).not.toMatch(/CALLED|No response requested/)
})

test('another service gets the shown chat without the reasoning that it would refuse', async () => {
  const chat = new ShownChat()
  await chat.ask('The first question', withToolCall())
  expect(await chat.ask('Continue', [], { serviceId: 'other' })).toMatchObject({ text: 'Done.' })
  expect(sent(other)).toMatch(/The first answer.*Continue/)
  // A single request means that the session was not tried on the other service first.
  expect(other.requests).toHaveLength(1)
})

test('a session that the model refuses is given up for the shown chat', async () => {
  const chat = new ShownChat()
  // CALLED and its space are 7 characters, so the tool call alone takes 7000 and breaks the limit
  // of 6000, which is set only after the first turn. The shown chat has no tool call and fits.
  await chat.ask('The first question', withToolCall('CALLED '.repeat(1000)))
  agent.service.limits.maxChars = 6000
  expect(await chat.ask('Continue')).toMatchObject({ text: 'Done.' })
  expect(sent()).toMatch(/The first answer.*Continue/)
})

test('a model that refuses to think gets each question once', async () => {
  const chat = new ShownChat()
  await chat.ask('The first question', [{ refuseThinking: true, text: 'The first answer.' }])
  await chat.ask('The second question', [{ refuseThinking: true, text: 'The second answer.' }])
  expect(sent()).toMatch(/The first question.*The first answer.*The second question/)
  expect(sent().match(/The second question/g)).toHaveLength(1)
})

test('a turn that has called a tool is repeated by nobody', async () => {
  const chat = new ShownChat()
  await chat.ask('The first question')
  const tools = withToolCall()[0]?.tools
  await chat.ask('The second question', [{ tools }, { status: 400, message: 'prompt is too long' }])
  // One request for the first question and two for the second: the tool call and the refused one.
  // A repeat would be a fourth and could run the tool again.
  expect(agent.service.requests).toHaveLength(3)
  expect(agent.pushes('chat:progress').at(-1)).toMatchObject({ message: '' })
})

test('a file that a tool has made can still be used when the chat has got a new session', async () => {
  const folder = join(getAppPaths().temp.path, 'clips')
  const sourcePath = join(folder, 'film.vtt')
  // Takes the place of the download and writes the file itself. writeFileSync creates no folder,
  // so clips must exist when the tool calls this.
  Reflect.set(operations, 'downloadSubtitle', () => {
    writeFileSync(sourcePath, 'WEBVTT')
    return { success: true, path: sourcePath }
  })
  const chat = new ShownChat()
  const download = { url: 'https://site.test/film', outputDir: 'clips' }
  await chat.ask(`Get the subtitles of ${download.url}`, [
    { tools: [['mcp__sivu_plugins__plugin_ytdlp_download_subtitles', download]] },
    { text: `They are in ${folder}.` },
  ])
  // Without its oldest message the chat gets a new session, in which no tool has made the file.
  // The import must accept the path nevertheless.
  await chat.deleteOldest()
  await chat.ask('Import them', [
    { tools: [['mcp__sivu_docs__doc_import', { sourcePath }]] },
    { text: 'Done.' },
  ])
  expect(agent.service.toolResults().at(-1)?.text).toContain('"success": true')
})
