import { expect, test, vi } from 'vitest'
import type { ChatMessage } from '../types'
import { askAgain } from './ask-again'

test('a question is asked anew about the same things, in the place of the old one', async () => {
  const calls: unknown[] = []
  const note = (name: string) => vi.fn((value: unknown) => void calls.push([name, value]))
  const session = {
    deleteMessage: async (id: string) => void calls.push(['delete', id]),
    addFileToContext: note('file'),
    addSnippet: note('passage'),
    sendMessage: async (text?: string) => void calls.push(['send', text]),
  }
  const file = { fileId: 'whale', fileName: 'Whales', path: '/whale.pdf', workspaceId: 'first' }
  const question: ChatMessage = {
    ...{ role: 'user', content: 'Why?', messageId: 'q' },
    contextItems: [
      { type: 'file', id: 'whale', title: 'Whales', ...file },
      { type: 'text', id: 'p', title: 'Passage', classify: 'text', preview: 'It …', text: 'It swims' },
    ],
  }
  await askAgain(session, question)
  expect(calls).toMatchObject([
    ['delete', 'q'],
    ['file', { fileId: 'whale', name: 'Whales', path: '/whale.pdf', workspaceId: 'first' }],
    ['passage', { id: 'p', name: 'Passage', text: 'It swims' }],
    ['send', 'Why?'],
  ])
})
