/*
 * Checks how the stored choice, the list of services from the host and the mode setting lead to a
 * selected service, and when a question to it is refused. A fake host supplies the list, and the
 * settings are a plain object whose updateSetting is a mock, so a write is recorded but does not
 * change what the choice reads. Each test of the choice loads first, directly or through connect,
 * because nothing is selected before that. The last table checks separately how stored retrieval
 * settings are read.
 */
import { expect, test, vi } from 'vitest'
import type { AgentService } from '../../bridge/ai'
import { normalizeQARetrievalSettings } from '../common/ai-services'
import { customEvents, eventBus } from '../common/events'
import { fakeService } from '../dev/fake-chats'
import { fakeHost } from '../dev/fake-host'
import { refusalOf } from './send/check'
import { ServiceChoice } from './service-choice'

const cached = { serviceId: 'own', modelId: 'model' }

function choiceOf(services: AgentService[], settings: Record<string, unknown> = {}) {
  // The handler runs at each request, so a test that changes the array afterwards changes what the
  // next load gets.
  const { host } = fakeHost({ 'agent.getServices': () => ({ success: true, data: services }) })
  const updateSetting = vi.fn()
  const store = { settings: { chatUseAgentMode: false, ...settings }, updateSetting }
  return { choice: new ServiceChoice(host, store), updateSetting }
}

test('the last choice stays selected when it can not be used; only the user changes it', async () => {
  // A copy made while the key is still there, so a usable service remains that load could wrongly
  // switch to.
  const other = { ...fakeService, id: 'other' }
  const services = [other, fakeService]
  const { choice, updateSetting } = choiceOf(services, { agentChatCached: cached })
  await choice.load()
  expect([choice.serviceId, refusalOf(choice)]).toEqual(['own', undefined])

  fakeService.apiKey = ' '
  await choice.load()
  // Put back before the expectations, because a failing one would leave the shared service without
  // a key for later tests.
  fakeService.apiKey = 'key'
  expect([choice.serviceId, refusalOf(choice)]).toEqual(['own', expect.anything()])
  expect(updateSetting).not.toHaveBeenCalled()

  // The ids are set, but no such model is found, so choose returns before it stores anything.
  choice.choose('own', 'unknown')
  expect([refusalOf(choice), updateSetting.mock.calls]).toEqual([expect.anything(), []])
  choice.choose('own', 'model')
  expect(updateSetting).toHaveBeenCalledExactlyOnceWith('agentChatCached', cached)
})

test.each<[boolean, Partial<AgentService>]>([
  [true, { supportsAgent: false }],
  [false, { supportsAgent: true }],
  [false, { supportsAgent: false, apiKey: '' }],
])('a new installation needs normal mode (%s) with a service of %j', async (isNeeded, traits) => {
  const { choice } = choiceOf([{ ...fakeService, ...traits }], { chatUseAgentMode: undefined })
  await choice.load()
  expect([choice.mode, choice.needsNormalMode]).toEqual(['agent', isNeeded])
})

test('services that change are listed anew', async () => {
  const services: AgentService[] = []
  const { choice } = choiceOf(services)
  const disconnect = choice.connect()
  await vi.waitFor(() => expect(choice.isLoaded).toBe(true))
  expect(refusalOf(choice)).toBeDefined()
  services.push(fakeService)
  // The longer array alone changes nothing in the choice; the event makes it load again.
  eventBus.emit(customEvents.agentServicesUpdated, {})
  await vi.waitFor(() => expect(refusalOf(choice)).toBeUndefined())
  disconnect()
})

test.each<[string | undefined, Partial<AgentService>]>([
  [undefined, {}],
  [undefined, { id: 'ollama', apiKey: '' }],
  ['sivu59', { available: false }],
  ['sivu60', { apiKey: '' }],
  ['sivu60', { apiKey: '', available: false }],
  ['sivu61', { supportsProvider: false, supportsAgent: false }],
  ['sivu63', { supportsProvider: false, supportsAgent: true }],
  ['sivu58', { models: [] }],
])('the user is told %s of a service with %j', async (text, traits) => {
  const service = { ...fakeService, ...traits }
  const { choice } = choiceOf([service])
  await choice.load()
  // Choosing by hand selects the service even where load found nothing usable to pick.
  choice.choose(service.id, 'model')
  expect(refusalOf(choice)?.text[0]).toBe(text)
})

// Only a real true enables the search, numbers may be stored as text, "many" falls back to 6, and
// -3 is raised to 1.
test.each([
  [undefined, { enabled: false, rerank: { enabled: true, topN: 6 } }],
  [
    { enabled: 'true', rerank: { enabled: false, topN: '8' } },
    { enabled: false, rerank: { enabled: false, topN: 8 } },
  ],
  [
    { enabled: true, rerank: { topN: 'many' } },
    { enabled: true, rerank: { enabled: true, topN: 6 } },
  ],
  [{ rerank: { topN: -3 } }, { rerank: { topN: 1 } }],
  [{ embedding: { serviceId: ' own ' } }, { embedding: { serviceId: 'own', modelId: '' } }],
])('the retrieval setting %j is meant as %j', (stored, meant) => {
  expect(normalizeQARetrievalSettings(stored)).toMatchObject(meant)
})
