/*
 * Tests the service list and its request handlers against a small HTTP server that plays Ollama.
 * The server knows only the model list in the OpenAI style, so detection has to get past a failed
 * first request.
 */
import { statSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { getAppPaths } from '../host'
import { ownUserData } from '../host/testing/own-user-data'
import { updateService } from '../plugins'
import { listAgentServices, resolveServiceRuntime, serviceRequests } from './services'

ownUserData()
const folder = getAppPaths().aiPlugin.path

test('a running Ollama is listed with the models that it has now', async () => {
  const ollama = createServer((request, response) => {
    // Detection asks for /api/tags first. The 404 makes it try /v1/models within the same time
    // limit.
    if (request.url !== '/v1/models') return response.writeHead(404).end()
    // The entry with a blank id must not show up as a model.
    response.end('{"data":[{"id":"whale:7b"},{"id":" "}]}')
  })
  await new Promise<void>((resolve) => ollama.listen(0, '127.0.0.1', resolve))
  const origin = `http://127.0.0.1:${(ollama.address() as AddressInfo).port}`
  await updateService('ollama', { sdkBaseURL: `${origin}/v1`, models: [{ id: 'gone' }] })

  const listed = (await listAgentServices()).find(({ id }) => id === 'ollama')
  expect(listed).toMatchObject({ sdkBaseURL: origin, available: true, supportsAgent: true })
  expect(listed?.models.map(({ id }) => id)).toEqual(['whale:7b'])
  // Without a service id, Ollama isn't asked again: the stored services are used. This finds
  // "whale:7b" only because the listing above has saved it in place of "gone".
  expect(await resolveServiceRuntime()).toMatchObject({ modelId: 'whale:7b', service: { id: 'ollama' } })

  const { mtimeMs } = statSync(join(folder, 'agent-services.json'))
  await listAgentServices()
  // The second listing finds the same models, so it must not write the file.
  expect(statSync(join(folder, 'agent-services.json')).mtimeMs).toBe(mtimeMs)
  ollama.close()
})

test('requests without an id fail before anything is touched', async () => {
  const failure = { success: false, error: { message: 'serviceId is required' } }
  expect(await serviceRequests['agent.updateService']({ serviceId: ' ', updatedService: {} })).toEqual(
    failure,
  )
  expect(await serviceRequests['agent.deleteService']({ serviceId: '' })).toEqual(failure)
})
