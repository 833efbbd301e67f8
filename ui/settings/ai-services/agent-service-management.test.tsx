// @vitest-environment jsdom
import { notifications } from '@mantine/notifications'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { CodedError } from '../../../base/errors/coded-error'
import { type Answers, fakeHost } from '../../dev/fake-host'
import { FakeServices } from '../../dev/fake-services'
import '../../dev/test-dom'
import type { RetrievalSetting } from '../../common/types'

/**
 * Handed to the fake host once and then changed in place. `open` merges its handlers into it, and
 * a test can swap a single one midway, for example to make saving fail.
 */
const answers: Answers = {}
const fake = fakeHost(answers)
globalThis.SIVU = fake.host
globalThis.hostChannel = fake.hostChannel
/**
 * These modules are loaded dynamically because static imports would be evaluated before the two
 * globals above are assigned.
 */
const { customEvents, eventBus } = await import('../../common/events')
const { StoresProvider } = await import('../../common/inject')
const { KitProvider } = await import('../../kit')
const { stores } = await import('../../stores')
const { AgentServiceManagement } = await import('./agent-service-management')

afterEach(() => {
  notifications.clean()
  cleanup()
  // Emptied in place, since `fake.requests` is also what `stored` reads. Saves of one test must
  // not count in the next.
  fake.requests.length = 0
})

const own = { id: 'vi_own', name: 'Own', custom: true, apiKey: 'k', sdkBaseURL: 'http://own/v1' }
/**
 * `embedder('a')` is a complete service "a" with the single embedding model "a-e", and no rerank
 * model.
 */
const embedder = (id: string) => ({
  ...own,
  id,
  name: id,
  models: [{ id: `${id}-e`, type: 'embedding' as const }],
})

/**
 * Shows the page on top of the given fake services. Without `qaRetrieval` the settings hold no
 * retrieval choice at all.
 */
async function open(services: FakeServices, qaRetrieval?: Partial<RetrievalSetting>, initialView = 'list') {
  Object.assign(answers, services.answers, {
    'setting.getSetting': () => ({ language: 'en', qaRetrieval }),
    'setting.changeSetting': () => ({}),
  })
  // The handlers must be in place before this call, and the call must end before the first render,
  // so that the page starts with the settings of this test.
  await stores.settingStore.initSetting()
  const onPathChange = vi.fn()
  const page = (resetSignal: number) => (
    <KitProvider env="test">
      <StoresProvider value={stores}>
        <AgentServiceManagement
          initialView={initialView as 'list'}
          resetSignal={resetSignal}
          onPathChange={onPathChange}
        />
      </StoresProvider>
    </KitProvider>
  )
  const { rerender } = render(page(0))
  // Raises the reset signal from 0 to 1, which brings the page back to its list. A second call
  // would pass 1 again and change nothing.
  return { onPathChange, chooseAgain: () => rerender(page(1)) }
}
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }))
const type = (name: string, value: string) =>
  fireEvent.change(screen.getByLabelText(name), { target: { value } })
/**
 * The values of all attempts to save settings, oldest first. The third item of a logged request is
 * the value sent.
 */
const stored = () =>
  fake.requests.filter(([name]) => name === 'setting.changeSetting').map(([, , value]) => value)

test('input stays when the host has not saved it, and success is reported only once it has', async () => {
  const services = new FakeServices()
  const { onPathChange } = await open(services)
  const updated = vi.fn()
  eventBus.on(customEvents.agentServicesUpdated, updated)
  await press('Add Custom Service')
  type('Service Name', 'Claude')
  type('API Key', 'secret')
  type('API Request URL', 'http://claude/v1')
  await press('Add Model')
  const name = await screen.findByLabelText('Model Name')
  fireEvent.change(name, { target: { value: 'Large' } })
  // Enter is handled by the key handler of the small form, so the model is added without
  // submitting the service around it.
  fireEvent.keyDown(name, { key: 'Enter' })
  await screen.findByText('The model has been added')

  services.failure = 'the disk is full'
  await press('Create Service')
  await screen.findByText('the disk is full')
  expect(screen.getByLabelText<HTMLInputElement>('API Key').value).toBe('secret')
  // After the failed save there is neither a success notice (null) nor an event (no calls).
  expect([screen.queryByText('The service has been created'), updated.mock.calls]).toEqual([null, []])

  services.failure = ''
  await press('Create Service')
  await screen.findByText('The service has been created')
  // A successful save leads back to the list, so the new service has to be opened from there
  // before the path can name it.
  await press(/^Claude/)
  expect(services.services).toMatchObject([{ id: 'vi_claude', apiKey: 'secret', models: [{ id: 'Large' }] }])
  expect(updated).toHaveBeenCalledOnce()
  await vi.waitFor(() =>
    expect(onPathChange).toHaveBeenLastCalledWith([expect.objectContaining({ label: 'Claude' })]),
  )
})

test('a folded list of models opens again when a model is missing', async () => {
  await open(new FakeServices())
  await press('Add Custom Service')
  type('Service Name', 'Claude')
  type('API Key', 'secret')
  await press('Model List')
  // Folding takes the add button out of the page, while the badge in the head still counts the
  // models. The empty object matches the badge element, and null stands for the absent button.
  expect([screen.getByText('Model: 0'), screen.queryByRole('button', { name: 'Add Model' })]).toMatchObject([
    {},
    null,
  ])
  await press('Create Service')
  // The focus can only land here if the list was unfolded and rendered before the editor looked
  // for the button.
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Add Model' }))
})

test('a service of the user is deleted after a question, others cannot be', async () => {
  const services = new FakeServices(own, { id: 'openai', name: 'OpenAI' })
  const { chooseAgain } = await open(services)
  await press(/^OpenAI/)
  await screen.findByRole('button', { name: 'Back' })
  // The reset signal has to close the editor, or the delete button of the list would not be found
  // next.
  chooseAgain()
  await press('Delete Own')
  expect(screen.queryByRole('button', { name: 'Delete OpenAI' })).toBeNull()
  await press('Delete')
  await screen.findByText('The service has been removed')
  expect(services.services.map(({ id }) => id)).toEqual(['openai'])
})

test('the first usable service is taken where none was chosen, and never in place of a chosen one', async () => {
  const rerank = { enabled: false, topN: 9 }
  // A function, so that each opening gets its own fake. Service "a" comes first but has an empty
  // key, which is why "b" is the one expected below.
  const services = () => new FakeServices({ ...embedder('a'), apiKey: '' }, embedder('b'))
  await open(services(), { enabled: true, rerank })
  // The switches and `topN` stay as they were. The rerank ids are empty because neither service
  // has a rerank model.
  const corrected = {
    enabled: true,
    embedding: { serviceId: 'b', modelId: 'b-e' },
    rerank: { enabled: false, serviceId: '', modelId: '', topN: 9 },
  }
  await vi.waitFor(() => expect(stored()).toEqual([corrected]))
  // Removes the first page, so that the second opening starts with a new one.
  cleanup()
  await open(services(), { ...corrected, embedding: { serviceId: 'a', modelId: 'a-e' } })
  // The log is not emptied between the two openings, so the single entry is still the one from the
  // first.
  expect(stored()).toEqual([corrected])
})

test('retrieval settings are saved whole, once they can work', async () => {
  const embedding = { serviceId: 'a', modelId: 'a-e' }
  await open(new FakeServices(embedder('a')), { embedding }, 'retrieval')
  await screen.findByText(/^No Rerank service/)
  const count = screen.getByLabelText<HTMLInputElement>('Rerank Candidate Count')
  // Pairs of the text typed and the text after leaving the field: 0 is raised to 1, 25 is lowered
  // to 20, and an empty field falls back to 6. The last pair must stay last, since its 12 is the
  // count expected in the saved settings.
  for (const [typed, expected] of [
    ['0', '1'],
    ['25', '20'],
    ['', '6'],
    ['12', '12'],
  ]) {
    fireEvent.change(count, { target: { value: typed } })
    expect(count.value).toBe(typed)
    fireEvent.blur(count)
    expect(count.value).toBe(expected)
  }
  // Reranking starts switched on here without a service for it, so the first save is refused until
  // that switch is turned off.
  fireEvent.click(screen.getByLabelText('Enable enhanced document retrieval by default'))
  await press('Save')
  await screen.findByText('No usable Rerank service and model is currently available.')
  fireEvent.click(screen.getByLabelText('Rerank'))

  // Another setting changes in the meantime. The unsaved changes here must stay.
  const ipcData = { language: 'en', tray: { enabled: true }, qaRetrieval: { embedding } }
  await act(() => stores.settingStore.handleMessage({ type: 'setting:change', ipcData }))
  // A rejected save must show its error and leave the draft marked as unsaved, so that the same
  // input can be sent again.
  answers['setting.changeSetting'] = () => Promise.reject(new CodedError('diskFull', {}))
  await press('Save')
  await screen.findByText("This computer's disk is full.")
  screen.getByText('There are unsaved changes')

  answers['setting.changeSetting'] = () => ({})
  await press('Save')
  await screen.findByText('The document retrieval settings have been saved.')
  screen.getByText('All changes are saved')
  const rerank = { enabled: false, serviceId: '', modelId: '', topN: 12 }
  // The whole record is sent, with the untouched embedding choice and the empty rerank ids, not
  // just the fields that changed.
  expect(stored().at(-1)).toEqual({ enabled: true, embedding, rerank })
})
