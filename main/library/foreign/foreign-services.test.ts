/*
 * Tests how the services of a backup are merged with those of this computer. `restoredServices`
 * returns the merged list, and `findNewAddresses` names the addresses in it that questions could
 * newly reach. The cases differ in what is set up here: a service that the backup also names, only
 * another service, or nothing at all.
 */
import { expect, test } from 'vitest'
import { findNewAddresses, restoredServices } from './foreign-services'

type Service = Record<string, unknown>
const file = (...services: Service[]) => ({ version: '2.0.0', services })
const models = [{ id: 'm' }]
const stranger = 'http://stranger.example/v1'
/**
 * `needApiKey: false` together with a model makes this service usable without a key, so it isn't
 * turned down merely for lacking one.
 */
const strange = { sdkBaseURL: stranger, needApiKey: false, models }
const official = { sdkBaseURL: 'https://api.openai.com/v1', models }
const [mine, ollama] = [
  { id: 'mine', sdkBaseURL: 'http://mine.example/v1', apiKey: 'k', models },
  { id: 'ollama', sdkBaseURL: 'http://127.0.0.1:11434', models },
]

const find = (backup: unknown, present: unknown, id: string) =>
  restoredServices(backup, present).services.find((one) => (one as Service).id === id)

test.each<[string, Service, Service]>([
  ['its address', mine, { ...mine, sdkBaseURL: stranger }],
  ['its key', mine, { ...mine, apiKey: 'theirs' }],
  [
    'an address without a key',
    { ...ollama, sdkBaseURL: 'http://10.0.0.2:11434' },
    { ...ollama, id: 'Ollama' },
  ],
  ['the default address', ollama, { ...strange, id: '', provider: 'ollama' }],
  [
    'its key at the default address',
    { id: 'openai', ...official, apiKey: 'k' },
    { id: 'openai', ...strange },
  ],
])('a service that is set up here keeps %s', (_, own, theirs) => {
  // `access` holds the address, the models and, where there is one, the key. `toMatchObject`
  // allows the further fields that a normalized service has.
  const { id, name, ...access } = own
  expect(find(file(theirs), file(own), String(id))).toMatchObject(access)
  expect(findNewAddresses(file(theirs), file(own))).toEqual([])
})

test('beside services in use, others wait to be chosen and are named, and no default service gets another address', () => {
  const backup = file(
    { id: 'new', ...strange },
    { id: 'groq', name: 'Groq', ...strange },
    { id: 'openai', ...official, apiKey: 'k' },
  )
  const restored = restoredServices(backup, file(ollama))
  expect(restored.services).toMatchObject([
    { id: 'ollama' },
    { id: 'new', isRestored: true },
    { id: 'groq-stranger-example', name: 'Groq (stranger.example)', sdkBaseURL: stranger, isRestored: true },
    { id: 'openai', isRestored: true },
  ])
  expect(findNewAddresses(backup, file(ollama))).toContain(official.sdkBaseURL)
  // A second restore finds each service with the same access as before, so `markOf` carries
  // `isRestored` over. The id made from "groq" and the host comes out the same again, so no second
  // copy appears.
  expect(restoredServices(backup, restored)).toEqual(restored)
})

test('a new computer gets all usable services, and no address that waits for a key', () => {
  const gateway = { id: 'openai', sdkBaseURL: 'http://gateway.example/v1', apiKey: 'k', models }
  const backup = file(gateway, { ...ollama, sdkBaseURL: 'http://10.0.0.2:11434' }, mine, {
    id: 'groq',
    sdkBaseURL: stranger,
  })
  // Without a present list nothing is set up, so services are added without the mark. The entry
  // for "groq" has neither key nor models and is left out.
  const restored = restoredServices(backup, undefined).services as Service[]
  expect(restored.map(({ id, isRestored }) => [id, isRestored])).toEqual(
    ['openai', 'ollama', 'mine'].map((id) => [id, undefined]),
  )
})

test('a damaged list replaces nothing', () => {
  for (const backup of [undefined, [], { ...file(strange), version: '1.0.0' }])
    expect(find(backup, file(mine), 'mine')).toMatchObject(mine)
})
