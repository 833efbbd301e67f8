/*
 * Tests how the service list and chat questions follow an Ollama that changes, moves, answers
 * slowly or stays silent. Each test starts its own servers, stores an address with
 * `updateService`, and then lists the models or asks a question through the chat handler. The
 * server logs show which requests were really sent. Stored services and the memory of addresses
 * that timed out carry over from one test to the next, so the order of steps matters.
 */
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { startOllama } from '../../../tests/stand-ins/start-ollama'
import { getAppPaths } from '../../host'
import { FakePlatform, FakeWindow } from '../../host/testing/fake-platform'
import { ownUserData } from '../../host/testing/own-user-data'
import { createService, listServices, updateService } from '../../plugins'
import { chatRequests } from '../chat/chat'
import { listAgentServices, serviceRequests } from './services'

/** Replaces the default address of Ollama, where a real one may be running. */
const local = vi.hoisted(() => ({ address: 'http://127.0.0.1:9' }))
vi.mock('../../host/ai-services/default-services', async (original) => ({
  ...(await original<object>()),
  // A getter, so that a test can change the address after the modules have been loaded.
  get OLLAMA_URL() {
    return local.address
  },
}))

ownUserData()
const folder = getAppPaths().aiPlugin.path

const newWindow = () => new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })

const ollamas: { stop(): void }[] = []
afterEach(() => {
  // `splice(0)` empties the list while handing out its servers, so none is stopped twice.
  for (const ollama of ollamas.splice(0)) ollama.stop()
})

async function start(options?: { waitMs: number }) {
  const ollama = await startOllama(options)
  ollamas.push(ollama)
  return ollama
}

/**
 * Gives the model ids, or the reason as a string when Ollama isn't available.
 */
const modelsOfOllama = async () => {
  const listed = (await listAgentServices()).find(({ id }) => id === 'ollama')
  return listed?.available ? listed.models.map(({ id }) => id) : listed?.unavailableReason
}

const ask = (modelId: string, serviceId = 'ollama') =>
  chatRequests({ platform: new FakePlatform(), window: newWindow() })['agent.streamChat']({
    serviceId,
    modelId,
    mode: 'service',
    messages: [{ role: 'user', content: 'Why?' }],
  })

test('Ollama is asked for its models each time, and answers without a key', async () => {
  const ollama = await start()
  await updateService('ollama', { sdkBaseURL: `${ollama.url}/v1`, models: [{ id: 'gone' }] })
  expect(await modelsOfOllama()).toEqual(['whale:7b', 'minnow:latest'])
  expect(await ask('whale:7b')).toMatchObject({ success: true, data: { text: 'The local whale answers.' } })
  // No request to Ollama may carry an authorization.
  expect((await ollama.log()).filter(({ auth }) => auth)).toEqual([])

  const file = join(folder, 'agent-services.json')
  const { mtimeMs } = statSync(file)
  await listAgentServices()
  expect(statSync(file).mtimeMs).toBe(mtimeMs) // nothing has changed

  await ollama.remove('whale:7b')
  await ollama.pull('shark')
  // The question asks Ollama for its models again, so the removed one is refused although the
  // stored list still has it.
  expect(await ask('whale:7b')).toMatchObject({
    error: { message: 'Model "whale:7b" is currently unavailable for service "Ollama".' },
  })
  expect(await modelsOfOllama()).toEqual(['minnow:latest', 'shark'])
  // The one chat request is the first question. The refused one never reached the server.
  expect((await ollama.log()).filter(({ url }) => url.includes('chat'))).toHaveLength(1)
})

test('a question goes to the Ollama that answers, not to an address where none is', async () => {
  const ollama = await start()
  await updateService('ollama', { sdkBaseURL: 'http://127.0.0.1:9' })
  expect(await ask('whale:7b')).toMatchObject({ success: false })
  // The stored address still leads nowhere. Detection goes on to the default address, which now
  // answers.
  local.address = ollama.url
  expect(await ask('whale:7b')).toMatchObject({ success: true })
  // The address that answered is used for the question only and must not replace what the user has
  // entered.
  expect((await listServices()).find(({ id }) => id === 'ollama')?.sdkBaseURL).toBe('http://127.0.0.1:9')
  // Later tests share this object and expect nothing at the default address.
  local.address = 'http://127.0.0.1:9'
})

test('an Ollama that needs a moment is waited for, a silent one keeps nobody waiting for long', async () => {
  // 600 ms is well within the limit for loopback addresses, 3 × 1000 ms.
  const slow = await start({ waitMs: 600 })
  await updateService('ollama', { sdkBaseURL: slow.url })
  // The check for two stored models further down relies on this listing.
  expect(await modelsOfOllama()).toContain('whale:7b')

  const silent = await start({ waitMs: 60_000 })
  // 0.0.0.0 also leads to this machine, but doesn't count as loopback, which would get a longer timeout.
  await updateService('ollama', { sdkBaseURL: silent.url.replace('127.0.0.1', '0.0.0.0') })
  const limits = vi.spyOn(AbortSignal, 'timeout') // Measured times would vary on a busy machine.
  // The first silence uses up the full 1000 ms and is remembered, so the next attempt gets only
  // 200 ms.
  for (const limit of [1000, 200]) {
    expect(await modelsOfOllama()).toBe('Ollama service is not running')
    // The first call belongs to the stored address. Those after it are for the default addresses,
    // which have the longer loopback limits.
    expect(limits.mock.calls[0]).toEqual([limit])
    limits.mockClear()
  }
  // The stored models are kept for when Ollama runs again.
  expect((await listServices()).find(({ id }) => id === 'ollama')?.models).toHaveLength(2)

  await createService({
    name: 'Other',
    needApiKey: false,
    sdkBaseURL: slow.url,
    models: [{ id: 'whale:7b' }],
  })
  // Counted before the question: asking another service must add no request to the silent Ollama,
  // even though the model has the same name.
  const asked = (await silent.log()).length
  expect(await ask('whale:7b', 'other')).toMatchObject({ success: true })
  expect(await silent.log()).toHaveLength(asked)
})

test('requests without an id fail before anything is touched', async () => {
  const failure = { success: false, error: { message: 'serviceId is required' } }
  // An id of spaces is refused like an empty one.
  expect(await serviceRequests['agent.updateService']({ serviceId: ' ', updatedService: {} })).toEqual(
    failure,
  )
  expect(await serviceRequests['agent.deleteService']({ serviceId: '' })).toEqual(failure)
})
