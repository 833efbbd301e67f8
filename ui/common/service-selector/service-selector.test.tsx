// @vitest-environment jsdom
import '../../dev/test-dom'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../dev/fake-chats'
import { KitProvider } from '../../kit'
import type { AgentService, AgentServiceModel } from '../ai-services'
import { customEvents, eventBus } from '../events'
import { SERVICE_SELECTOR_CACHE_KEY } from './remembered-choice'
import { ServiceSelector } from './service-selector'

/**
 * Vitest moves `vi.mock` above the imports, so its factory can only use a variable that is hoisted
 * along with it.
 */
const getServices = vi.hoisted(() => vi.fn())
vi.mock('../host', () => ({ host: { agent: { getServices } } }))

/**
 * The name equals the id, so the tests can find a button or menu entry by the id.
 */
const model = (id: string, traits: Partial<AgentServiceModel> = {}) => ({
  id,
  name: id,
  type: 'chat',
  ...traits,
})
/**
 * The traits come last and so override the usable defaults. Services `a` and `b` both offer `m1`
 * and `m2`, which shows that a model is tied to its service.
 */
const service = (id: string, traits: object = {}) =>
  ({
    ...fakeService,
    supportsAgent: true,
    id,
    name: id,
    models: [model('m1'), model('m2')],
    ...traits,
  }) as AgentService

/**
 * The answer holds for all later requests until `serve` is called again.
 */
const serve = (...services: AgentService[]) =>
  getServices.mockResolvedValue({ success: true, data: services })
const remember = (choices: object) =>
  localStorage.setItem(SERVICE_SELECTOR_CACHE_KEY, JSON.stringify(choices))
const remembered = () => JSON.parse(localStorage.getItem(SERVICE_SELECTOR_CACHE_KEY) ?? '{}')

/**
 * The spy comes after the spread props and can't be replaced by them. Nothing feeds a selection
 * back, so the selected ids stay as the test passed them.
 */
function show(props: Partial<Parameters<typeof ServiceSelector>[0]> = {}) {
  const onSelect = vi.fn()
  render(
    <KitProvider env="test">
      <ServiceSelector requireAgentSupport {...props} onSelect={onSelect} />
    </KitProvider>,
  )
  return onSelect
}

// Memory left by an earlier test would otherwise decide what the next one picks.
beforeEach(() => localStorage.clear())

// Each row gives the props, the stored memory and the expected pair. In the third, `a` with `gone`
// is no valid choice, so the memory is read: `b` exists but its model doesn't, which leads to
// `m1`, the first model of `b`. In the last, an entry without `modelId` fails the schema and
// counts as no memory.
test.each([
  ['the remembered choice', {}, { 'chat:agent': { serviceId: 'b', modelId: 'm2' } }, ['b', 'm2']],
  ['the first one without a memory', {}, {}, ['a', 'm1']],
  [
    "the remembered service before the caller's, whose model is gone",
    { selectedServiceId: 'a', selectedModelId: 'gone' },
    { 'chat:agent': { serviceId: 'b', modelId: 'gone' } },
    ['b', 'm1'],
  ],
  [
    'the first one for a memory of another use',
    {},
    { 'chat:service': { serviceId: 'b', modelId: 'm2' } },
    ['a', 'm1'],
  ],
  ['the first one for damaged memory', {}, { 'chat:agent': { serviceId: 'b' } }, ['a', 'm1']],
])('picks %s by itself', async (_case, props, memory, [serviceId, modelId]) => {
  serve(service('a'), service('b'))
  remember(memory)
  const onSelect = show(props)
  await waitFor(() => expect(onSelect).toHaveBeenCalled())
  expect(onSelect.mock.lastCall).toEqual([serviceId, modelId, expect.objectContaining({ id: serviceId })])
  // The pick is merged into the memory, so an entry under `chat:service` survives next to the new
  // `chat:agent`.
  expect(remembered()).toEqual({ ...memory, 'chat:agent': { serviceId, modelId } })
})

test("the caller's valid choice stays and is remembered", async () => {
  serve(service('a'), service('b'))
  remember({ 'chat:agent': { serviceId: 'a', modelId: 'm1' } })
  const onSelect = show({ selectedServiceId: 'b', selectedModelId: 'm2' })
  // Nothing is drawn until the services have arrived, so finding the button also proves that the
  // list was loaded.
  await screen.findByRole('button', { name: 'm2' })
  expect(remembered()).toEqual({ 'chat:agent': { serviceId: 'b', modelId: 'm2' } })
  expect(onSelect).not.toHaveBeenCalled()
})

// Each row spoils one condition of an otherwise usable service. The last row adds a requirement
// instead of replacing the agent one.
test.each([
  ['without a key', { apiKey: ' ' }, {}],
  ['that is unavailable', { available: false }, {}],
  ['without a model of the type', { models: [model('e', { type: 'embedding' })] }, {}],
  ['that the agent cannot use', { supportsAgent: false }, {}],
  ['whose models lack tools', { models: [model('m', { supportsTools: false })] }, {}],
  ['that cannot be asked directly', { supportsProvider: false }, { requireProviderSupport: true }],
])('a service %s is not offered, and the button leads to the settings', async (_case, traits, props) => {
  serve(service('a', traits))
  const opened = vi.fn()
  const stop = eventBus.on(customEvents.showSetting, opened)
  const onSelect = show(props)
  fireEvent.click(await screen.findByRole('button', { name: 'Configure Service' }))
  stop()
  expect(opened).toHaveBeenCalledWith({ tab: 'agentService' })
  // Without a usable service, a memory or a selected id, there is nothing to report to the caller.
  expect(onSelect).not.toHaveBeenCalled()
})

test('the menu lists a service that was added meanwhile', async () => {
  serve(service('a'))
  show({ selectedServiceId: 'a', selectedModelId: 'm1' })
  const trigger = await screen.findByRole('button', { name: 'm1' })
  // The new answer is set after the first load and before the click, so `b` can only come from the
  // reload that opening the menu starts.
  serve(service('a'), service('b'))
  fireEvent.click(trigger)
  // The entry's name also contains the number of models, hence the pattern for its beginning.
  expect(await screen.findByRole('menuitem', { name: /^b/ })).toBeTruthy()
  cleanup()
})
