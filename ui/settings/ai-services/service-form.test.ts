/*
 * Checks how typed values become a stored service record, and how ids, addresses and logo keys are
 * derived. Two normalized services and one complete form are shared by the tests. Cases spread
 * them into copies with a few changes, so no test alters what another one sees.
 */
import { expect, test } from 'vitest'
import type { AgentService } from '../../../bridge/ai'
import { resolveServiceKey } from '../../common/brand-icon'
import { createServiceForm, findProblem, type ServiceForm, toServiceRecord, withName } from './service-form'
import { deriveOllamaAgentBaseURL, normalizeModel, normalizeService } from './service-records'

/**
 * normalizeService fills in the fields left out here. With `custom` false and an id that starts
 * with neither `vi_` nor `service-`, the address counts as fixed.
 */
const builtIn = normalizeService({
  id: 'anthropic',
  name: 'Anthropic',
  apiKey: 'key',
  custom: false,
  sdkBaseURL: 'https://sdk.example/v1',
  agentBaseURL: 'https://agent.example',
  models: [{ id: 'sonnet-4', name: 'Sonnet 4', contextSize: 200, supportsImageGeneration: true }],
} as unknown as AgentService)
/**
 * For this id normalizeService sets `needApiKey` to false. The address stays empty.
 */
const ollama = normalizeService({ id: 'ollama', name: 'Ollama', models: [{ id: 'l' }] } as AgentService)

/**
 * Passes every check of findProblem, so a case below fails only through its own changes. The
 * spaces around the values are there to be trimmed.
 */
const whole: ServiceForm = {
  ...withName(createServiceForm(), ' My Service!! '),
  apiKey: ' secret ',
  sdkBaseURL: ' http://one.example/v1 ',
  models: [normalizeModel({ id: 'm' })],
}

test('a new service is named by its id, and trimmed', () => {
  // The slug of the name goes from `my service!!` to `my-service-`, then loses its last hyphen.
  // `provider` falls back to the id.
  expect(toServiceRecord(whole)).toMatchObject({
    id: 'vi_my-service',
    name: 'My Service!!',
    provider: 'vi_my-service',
    custom: true,
    apiKey: 'secret',
    needApiKey: true,
    sdkBaseURL: 'http://one.example/v1',
    agentBaseURL: '',
  })
})

test('names without Latin letters make ids of their own', () => {
  const names = ['通义', '智谱', '通义', '我的 AI', '他的 AI', 'Мой']
  const ids = names.map((name) => withName(createServiceForm(), name).id)
  // 通义 occurs twice and must give the same id both times, so six names make five ids. If other
  // letters were just dropped, 我的 AI and 他的 AI would both become `vi_ai`.
  expect(new Set(ids).size).toBe(names.length - 1)
  expect(ids.every((id) => /^vi_[a-z0-9-]+$/.test(id))).toBe(true)
})

test('a service that came with the application keeps its addresses, and what models say beyond the form', () => {
  // The new address must be ignored, while `needApiKey: false` must empty the stored key.
  const form = { ...createServiceForm(builtIn), sdkBaseURL: 'https://other.example', needApiKey: false }
  const record = toServiceRecord(form, builtIn)
  expect(record).toMatchObject({ apiKey: '', custom: false, sdkBaseURL: 'https://sdk.example/v1' })
  expect(record.agentBaseURL).toBe('https://agent.example')
  // The model's name becomes its id, since createServiceForm puts ids in place of names.
  expect(record.models).toMatchObject([
    { id: 'sonnet-4', name: 'sonnet-4', contextSize: 200, supportsImageGeneration: true },
  ])
})

// Rows with two problems pin the order of the checks: name before key, key before address, models
// before address. `localhost:80/v1` does parse as a URL, but its protocol is then `localhost:`.
test.each<[string, Partial<ServiceForm>, AgentService | undefined, string | undefined]>([
  ['nothing', {}, undefined, undefined],
  ['no name', { name: ' ', apiKey: '' }, undefined, 'sivu1092'],
  ['a blank key', { apiKey: ' ', sdkBaseURL: '' }, undefined, 'sivu1093'],
  ['no key needed', { apiKey: '', needApiKey: false }, undefined, undefined],
  ['no model', { models: [], sdkBaseURL: '' }, undefined, 'sivu1094'],
  ['no address', { sdkBaseURL: ' ' }, undefined, 'sivu1992'],
  ['an address without a scheme', { sdkBaseURL: 'localhost:80/v1' }, undefined, 'sivu1993'],
  ['a name that is taken', { id: 'anthropic' }, undefined, 'sivu1098'],
  ['an address that cannot be changed', { sdkBaseURL: '' }, builtIn, undefined],
  ['Ollama without a key', { apiKey: '' }, ollama, undefined],
  ['Ollama on another machine', { models: [] }, ollama, undefined],
  ['Ollama without an address', { sdkBaseURL: '' }, ollama, 'sivu1992'],
])('before a service is saved: %s', (_, changes, service, expected) => {
  expect(findProblem({ ...whole, ...changes }, service, [builtIn])?.text[0]).toBe(expected)
})

test('Ollama answers agents at the root of its address', () => {
  // `h/V1/` does not parse without a scheme, so only its ending is cut off, in either case of the
  // letter.
  const addresses = ['http://h:1/v1', 'h/V1/', ''].map((sdkUrl) => deriveOllamaAgentBaseURL(sdkUrl, ''))
  expect(addresses).toEqual(['http://h:1', 'h', ''])
  // An agent address that is already set wins over the derived one.
  expect(deriveOllamaAgentBaseURL('http://h:1', 'http://agent')).toBe('http://agent')
})

test('a service has one logo under all its names', () => {
  const names = ['Google Gemini', 'DashScope', 'Azure OpenAI', undefined]
  expect(names.map(resolveServiceKey)).toEqual(['gemini', 'qwen', 'azureopenai', ''])
})
