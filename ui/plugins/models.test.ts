/*
 * Tests how models are read from a plugin's replies and how such replies are unwrapped. The fake
 * host is set as a global first and the tested modules are loaded by dynamic imports after it,
 * because static imports would run before the assignment. The cases of the first table then go
 * through the default methods in their order.
 */
import { expect, test } from 'vitest'
import { type Answers, fakeHost } from '../dev/fake-host'

/**
 * The fake host gets this very object, so a test changes its entries and does not replace it.
 */
const answers: Answers = {}
const fake = fakeHost(answers)
globalThis.SIVU = fake.host
const {
  fetchPluginModelsByExec,
  isInstalledPluginModel,
  normalizePluginModelOption,
  normalizePluginModelSupportLangs,
} = await import('./models')
const { unwrapPluginExecData } = await import('./replies')

// Each case gives the data by method; a method that is not named fails. In the first case
// `getModels` is the first to name models, so `listModels` is never asked.
test.each<[string, Record<string, unknown>, { ids: string[]; missing?: string[]; error?: string }]>([
  [
    'the first method that exists decides',
    { getModels: { models: ['a', '', { value: 'b' }], missingRequiredModels: [' c '] }, listModels: ['x'] },
    { ids: ['a', 'b'], missing: ['c'] },
  ],
  ['a success without a list ends the search', { checkModelExists: true, getModels: ['x'] }, { ids: [] }],
  ['after an empty list the next one is asked', { checkModelExists: [], getModels: ['x'] }, { ids: ['x'] }],
  ['empty lists alone are no failure', { checkModelExists: { models: [] } }, { ids: [] }],
  ['a bare list counts', { modelLists: ['a'] }, { ids: ['a'] }],
  ['without any method the last error is returned', {}, { ids: [], error: 'No modelLists' }],
])('%s', async (_, methods, { ids, missing = [], error = '' }) => {
  answers['plugin.exec'] = (_id, method) => {
    // This method is second in the default order, so each case that gets past `checkModelExists`
    // also passes a rejection.
    if (method === 'getModelList') throw new Error('A rejection is skipped too')
    return method in methods
      ? { success: true, data: methods[method] }
      : { success: false, error: { message: `No ${method}` } }
  }
  expect(await fetchPluginModelsByExec('A')).toMatchObject({
    models: ids.map((id) => ({ id })),
    missingRequiredModels: missing,
    error,
  })
  // No locale was given, so the expected one comes from the fallback.
  expect(fake.requests.at(-1)?.[3]).toEqual({ locale: 'en', needAgent: false })
})

// The columns are the entry, its name, its status and whether it counts as installed. A status
// text outranks the flag: 'downloading' with `installed: true` is not installed.
test.each([
  [' tiny ', 'tiny', 'downloaded', true],
  [{ value: 'tiny', installed: true }, 'tiny', 'downloaded', true],
  [{ id: 'tiny', label: 'Tiny', status: ' READY' }, 'Tiny', 'ready', true],
  [{ modelId: 'tiny', status: 'downloading', installed: true }, 'tiny', 'downloading', false],
  [{ name: 'tiny' }, 'tiny', 'not-downloaded', false],
])('the entry %j', (entry, name, status, isInstalled) => {
  const model = normalizePluginModelOption(entry)
  expect(model).toMatchObject({ id: 'tiny', name, status })
  expect(isInstalledPluginModel(model ?? {})).toBe(isInstalled)
})

test('the languages of a model are joined for display', () => {
  // The null is passed over for `langs`, the blank language is dropped, and an empty list gives no
  // text at all.
  const entries = [
    { supportLangs: null, langs: ['en', '', { value: 'ja' }] },
    { lang: ' zh ' },
    { languages: [] },
  ]
  expect(entries.map(normalizePluginModelSupportLangs)).toEqual(['en / ja', 'zh', undefined])
})

test("a plugin's own envelope is unwrapped, and its failure thrown", () => {
  expect(unwrapPluginExecData({ data: { success: true, data: 1 } })).toBe(1)
  // An envelope without `data` comes back whole.
  expect(unwrapPluginExecData({ data: { success: true } })).toEqual({ success: true })
  expect(() => unwrapPluginExecData({ data: { success: false, data: null, error: 'No key' } })).toThrow(
    'No key',
  )
})
