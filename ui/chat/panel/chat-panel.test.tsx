// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import '../../dev/test-dom'
import { type AskedQuestion, FakeChats } from '../../dev/fake-chats'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'

const library = new FakeLibrary('first')
library.addFiles('first', { fileId: 'whale', name: 'Whales', classify: 'pdf' })
/**
 * Questions that have reached the fake service and wait for a test to take them.
 */
const asked: AskedQuestion[] = []
/**
 * The type is written out because the initializer refers to `fake` itself, from which TypeScript
 * could not infer one. The reference is fine at run time, as the callback runs only after the
 * assignment. The language is set to English, since the tests look for English labels.
 */
const fake: ReturnType<typeof fakeHost> = fakeHost({
  ...library.answers,
  ...new FakeChats(library, (question) => asked.push(question)).answers((stream, message) =>
    fake.push(stream, message),
  ),
  'setting.getSetting': () => ({ language: 'en' }),
  'setting.changeSetting': () => ({}),
  'plugin.getAgentInfo': () => [],
  'plugin.getDocumentContext': () => ({ success: false, error: { message: 'No text' } }),
})
// Static imports are evaluated before any statement of a module. The modules below are therefore
// imported dynamically, so that these globals exist when their code runs.
globalThis.SIVU = fake.host
globalThis.hostChannel = fake.hostChannel

const { customEvents, eventBus } = await import('../../common/events')
const { StoresProvider } = await import('../../common/inject')
const { KitProvider } = await import('../../kit')
const { stores } = await import('../../stores')
const { session } = await import('../../library/session')
const { AIChatPage } = await import('../page/chat-page')
const { ChatPane } = await import('./side-pane')

beforeEach(async () => {
  // Empties the array in place, because the fake chats hold on to this very array.
  asked.length = 0
  stores.settingStore.updateSetting('chatUseAgentMode', false)
  await session.enter()
})

const draw = (page: React.ReactNode) =>
  render(
    <KitProvider env="test">
      <StoresProvider value={stores}>{page}</StoresProvider>
    </KitProvider>,
  )
/**
 * Waits for the input to appear, as the panel may first have to load.
 */
const field = () => screen.findByRole<HTMLTextAreaElement>('textbox', { name: 'Enter your question...' })

/**
 * Types a question, sends it with Enter and returns it as the service received it. The test then
 * answers by calling `end`.
 */
async function ask(text: string): Promise<AskedQuestion> {
  fireEvent.change(await field(), { target: { value: text } })
  fireEvent.keyDown(await field(), { key: 'Enter' })
  // `waitFor` tries again as long as the promise is rejected. `shift` also removes the question,
  // so the next call cannot return it a second time.
  return vi.waitFor(() => asked.shift() ?? Promise.reject(new Error('Nothing was asked')))
}

test('a passage goes to the panel beside the reader, and not to the page of all chats', async () => {
  const snippet = { id: 'p', text: 'It swims', name: 'Passage' }
  const page = draw(<AIChatPage />)
  await field()
  // `queryByText` doesn't wait. Without `act`, the passage could be missing merely because React
  // had not rendered yet.
  await act(async () => eventBus.emit(customEvents.addContext, snippet))
  expect(screen.queryByText('Passage')).toBeNull()
  // Otherwise two inputs would be on the page, and finding a single one by its role would fail.
  page.unmount()

  draw(<ChatPane file={stores.dataStore.getFileData('whale')} />)
  await field()
  eventBus.emit(customEvents.addContext, snippet)
  await screen.findByText('Passage')
})

test('a chat that begins with a summary is named after its document', async () => {
  const file = stores.dataStore.getFileData('whale')
  draw(<ChatPane file={file} />)
  fireEvent.click(await screen.findByRole('button', { name: 'Summary' }))
  // The question comes from a button here, so `ask`, which types into the input, cannot be used.
  const question = await vi.waitFor(() => asked.shift() ?? Promise.reject(new Error('Nothing was asked')))
  question.end({ text: 'It is about whales.' })
  await screen.findByText('It is about whales.')
  const [chat] = stores.conversationStore.listConversations('file_chat', file)
  // Nothing is attached, so the button passes the name of the open file as the subject of the
  // question.
  expect(chat?.name).toBe('Whales')
})

test('a document is ticked for as long as it is attached', async () => {
  draw(<AIChatPage />)
  // Looked up anew for each check, so that no element from an earlier rendering is read.
  const row = () => screen.findByRole('treeitem', { name: /Whales/ })
  const openPicker = async () =>
    fireEvent.click(await screen.findByRole('button', { name: 'Add Context File' }))
  await openPicker()
  fireEvent.click(await row())
  await waitFor(async () => expect((await row()).ariaSelected).toBe('true'))
  const question = await ask('Why?')
  question.end({ text: 'Because' })
  await screen.findByText('Because')
  // Sending the question has detached the document, so its row loses the tick.
  await waitFor(async () => expect((await row()).ariaSelected).toBe('false'))
})

test('a picture from the web is loaded only when the user asks for it', async () => {
  draw(<AIChatPage />)
  const question = await ask('Show me')
  question.end({ text: '![a whale](https://pictures.invalid/leak?q=secret)' })
  // Before the click there is a button whose name begins with the description of the picture. The
  // image element with the address comes only afterwards, and jsdom doesn't fetch it by default.
  fireEvent.click(await screen.findByRole('button', { name: /^a whale/ }))
  expect(screen.getByRole<HTMLImageElement>('img', { name: 'a whale' }).src).toContain('leak')
})
