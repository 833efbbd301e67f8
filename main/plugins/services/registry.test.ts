/*
 * Exercises the service registry through its exported functions and compares what they return with
 * what lies in `agent-services.json`. Each test starts with an empty folder, so without a file of
 * its own it works on the default services. Some tests put a file or link in place first, to see
 * how the registry treats content that it didn't write.
 */
import { lstatSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { getAppPaths, writeEncryptedPluginConfig } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { createService, deleteService, listServices, updateService } from './registry'

ownUserData()
const folder = getAppPaths().aiPlugin.path
const file = join(folder, 'agent-services.json')
/**
 * Reads past the registry, so keys appear here as they are stored, not in plain text.
 */
const onDisk = () => JSON.parse(readFileSync(file, 'utf8'))
const service = async (id: string) => (await listServices()).find((one) => one.id === id)

beforeEach(() => {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
})

test('the services that everybody has are listed and stored', async () => {
  // Without the folder, listing has to create it: no stored services means `isNew`, and the empty
  // change that follows writes the defaults.
  rmSync(folder, { recursive: true })
  const services = await listServices()
  expect(services.map(({ id }) => id)).toEqual(onDisk().services.map(({ id }: { id: string }) => id))
  expect(services).toHaveLength(11)
  expect(onDisk().version).toBe('2.0.0')
  expect(services[0]).toMatchObject({
    available: false,
    unavailableReason: 'Missing API Key',
    supportsAgent: false,
    supportsProvider: true,
  })
})

test('a new service is completed, found again, and its key lies enciphered on disk', async () => {
  const created = await createService({
    name: ' My Service ',
    apiKey: ' sk-mine ',
    sdkBaseURL: 'https://example.org/v1/chat/completions',
    models: [
      { id: 'm', supportsReasoning: true },
      { id: 'e', type: 'Text-Embedding' as 'embedding' },
    ],
  })
  expect(created).toMatchObject({
    id: 'my-service',
    name: 'My Service',
    apiKey: 'sk-mine',
    agentBaseURL: 'https://example.org',
    custom: true,
    models: [
      { id: 'm', name: 'm', type: 'chat', category: 'chat', supportsTools: true },
      { id: 'e', type: 'embedding', supportsTools: false },
    ],
  })
  expect(created.models[0]).not.toHaveProperty('supportsReasoning')
  expect(await service('my-service')).toMatchObject({ apiKey: 'sk-mine', available: true })
  expect(readFileSync(file, 'utf8')).not.toContain('sk-mine')
  // The name differs only in case, but gives the same id `my-service`, and the id decides what
  // counts as a duplicate.
  await expect(createService({ name: 'my service' })).rejects.toThrow('Service my-service already exists')
  expect(await deleteService('my-service')).toBe(true)
  expect(await deleteService('my-service')).toBe(false)
})

test('a service keeps its id and provider, and those of everybody stay', async () => {
  const changes = { id: 'other', provider: 'other', apiKey: 'k', models: [{ id: 'only' }] }
  // `OpenAI` is turned into the id `openai` before the lookup. The given `id` and `provider` lose
  // because the stored values are spread after the changes.
  expect(await updateService('OpenAI', changes)).toMatchObject({ id: 'openai', provider: 'openai' })
  expect((await service('openai'))?.models.map(({ id }) => id)).toEqual(['only'])
  await expect(deleteService('openai')).rejects.toThrow('Cannot delete default service: openai')
  await expect(updateService('none', {})).rejects.toThrow('Service none not found')
})

test('a key of earlier versions is taken over, but not again after the user has cleared it', async () => {
  // Only `claude` yields a key, for `anthropic`. The string under `openai` has no `apiKey`, and no
  // listed service asks for `unknown`.
  await writeEncryptedPluginConfig({
    claude: { apiKey: ' old ' },
    openai: 'damaged',
    unknown: { apiKey: 'x' },
  })
  expect((await service('anthropic'))?.apiKey).toBe('old')
  await updateService('anthropic', { apiKey: '' })
  // The old config still holds `old`. The cleared key stays empty only as long as `isProtected`
  // accepts what `protectKey('')` returns; otherwise `completeServices` would fall back to the old
  // key.
  expect((await service('anthropic'))?.apiKey).toBe('')
})

test('a key that lies in plain text is read, and enciphered', async () => {
  writeFileSync(file, JSON.stringify({ version: '2.0.0', services: [{ id: 'openai', apiKey: 'plain' }] }))
  // Listing alone triggers the rewrite: an unprotected key sets `isNew`, even though the file
  // already has a service.
  expect((await service('openai'))?.apiKey).toBe('plain')
  expect(readFileSync(file, 'utf8')).not.toContain('plain')
})

// The first two contents parse but fail `isServiceFile`, so `putAside` renames them. The third is
// a syntax error, for which `loadJson` does the renaming. Either way exactly one unchanged copy
// must remain.
test.each(['{"version":"1.0.0","services":[{"id":"mine"}]}', '[]', '{"vers'])(
  'a file that is of no use is replaced and kept aside: %s',
  async (content) => {
    writeFileSync(file, content)
    expect(await listServices()).toHaveLength(11)
    expect(onDisk().services).toHaveLength(11)
    const aside = readdirSync(folder).filter((name) => name.includes('damaged'))
    expect(aside.map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual([content])
  },
)

test('nothing is written, and no change reported as stored, while the file cannot be read', async () => {
  symlinkSync(file, file) // The link can't be read, but a write could replace it.
  // ELOOP is no `SyntaxError`, so `loadServiceFile` passes it on. `readServices` catches it and
  // lists the defaults with `isNew: false`, while `changeServices` lets it reach the caller.
  expect(await listServices()).toHaveLength(11)
  await expect(createService({ name: 'mine' })).rejects.toThrow('ELOOP')
  expect(lstatSync(file).isSymbolicLink()).toBe(true)
})
