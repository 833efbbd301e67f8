/*
 * Runs askAgain against a stub session that records its calls in one list, so that their order can
 * be checked along with their arguments.
 */
import { expect, test, vi } from 'vitest'
import type { ChatMessage } from '../types'
import { askAgain } from './ask-again'

test('a question is asked again with the same attachments, and replaces one without an answer', async () => {
  const calls: unknown[] = []
  const record = (name: string) => vi.fn((value: unknown) => void calls.push([name, value]))
  const session = {
    messages: [] as ChatMessage[],
    // Only records the call. The question stays in the messages, which the second half of the test
    // builds on.
    deleteMessage: async (id: string) => void calls.push(['delete', id]),
    addFileToContext: record('file'),
    addSnippet: record('passage'),
    sendMessage: async (text?: string) => void calls.push(['send', text]),
  }
  const file = { fileId: 'whale', fileName: 'Whales', path: '/whale.pdf', workspaceId: 'first' }
  const question: ChatMessage = {
    role: 'user',
    content: 'Why?',
    messageId: 'q',
    contextItems: [
      { type: 'file', id: 'whale', title: 'Whales', ...file },
      { type: 'text', id: 'p', title: 'Passage', classify: 'text', preview: 'It …', text: 'It swims' },
    ],
  }
  session.messages.push(question)
  await askAgain(session, question)
  // The question is the last message here, so it is deleted before anything is attached or sent.
  expect(calls.shift()).toEqual(['delete', 'q'])
  const asked = [
    ['file', { fileId: 'whale', name: 'Whales', path: '/whale.pdf', workspaceId: 'first' }],
    ['passage', { id: 'p', name: 'Passage', text: 'It swims' }],
    ['send', 'Why?'],
  ]
  // Emptying the list lets the second run be compared with the same calls. Extra fields copied
  // from the context items are tolerated, extra calls are not.
  expect(calls.splice(0)).toMatchObject(asked)

  // Now the answer is the last message, so no deletion may be recorded.
  session.messages.push({ role: 'assistant', content: 'Because', messageId: 'a' }) // incomplete
  await askAgain(session, question)
  expect(calls).toMatchObject(asked)
})
