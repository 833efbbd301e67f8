// @vitest-environment jsdom
import { CodedError } from '../../../base/errors/coded-error'
import '../../dev/test-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { eventBus } from '../../common/events'
import { scriptedService, translated } from '../testing/scripted-service'
import { normalizeServiceTranslateError, TranslationCancelledError } from './failures'

/**
 * `more` is spread last, so a test can replace any field. The id 'run' is the one that the tests
 * pass to `stop`.
 */
const request = (inputs: string[], more = {}) =>
  ({ inputs, providerType: 'service', modelId: 'm', signalId: 'run', ...more }) as const
const outputs = (...texts: string[]) => ({ success: true, data: texts.map((text) => ({ text })) })
/** Texts of which each fills a batch of the smallest size. */
const [first, second, third] = ['a', 'b', 'c'].map((letter) => letter.repeat(7000)) as [
  string,
  string,
  string,
]
/**
 * The limit of 1 is raised to 12,000. Two texts of 7,000 characters exceed that together, so each
 * travels in a request of its own.
 */
const inBatches = request([first, second, third], { maxCharsPerBatch: 1 })

test('blank inputs keep their places, and each item is reported once', async () => {
  const { service, sent } = scriptedService(translated)
  const progress: unknown[] = []
  onTestFinished(
    eventBus.on('translate:progress', (event) => progress.push(event.message ?? event.percentage)),
  )
  const result = await service.getPluginTranslate('s', request([' a ', ' ', 'b']), { fileId: 'f' })
  expect(result).toEqual(outputs('译a', '', '译b'))
  expect(sent).toEqual([['a', 'b']])
  // The indexes are those of the inputs, so the blank one leaves a gap at 1. The final reply
  // repeats the streamed texts without a second report, and the single batch leads straight to
  // 100.
  expect(progress).toMatchObject([{ index: 0, text: '译a' }, { index: 2, text: '译b' }, 100])
})

test('what a cut reply lacks is asked for again, without the rest', async () => {
  // Each item takes 23 characters of JSON here, so 40 characters hold the first item and a broken
  // piece of the second. Every round therefore brings one item, until the last reply of 25
  // characters fits whole.
  const { service, sent } = scriptedService((texts) => translated(texts).slice(0, 40))
  expect(await service.getPluginTranslate('s', request(['a', 'b', 'c']))).toEqual(
    outputs('译a', '译b', '译c'),
  )
  expect(sent).toEqual([['a', 'b', 'c'], ['b', 'c'], ['c']])
})

test('an item that never comes fails the call instead of keeping its source', async () => {
  // The first reply still brings 'a', so 'b' is requested once more. That reply adds nothing,
  // which ends the call.
  const { service, sent } = scriptedService((texts) => translated(texts).replace('译b', ''))
  await expect(service.getPluginTranslate('s', request(['a', 'b']))).rejects.toThrow('could not be read')
  expect(sent).toEqual([['a', 'b'], ['b']])
})

// The five texts have 7 characters together, so the first failure lowers the budget to 3.
test('what is too long for the model is halved until it fits', async () => {
  const { service, sent } = scriptedService((texts) =>
    texts.join('').length > 3 ? new CodedError('requestTooLong', {}) : translated(texts),
  )
  const inputs = ['aa', 'b', 'c', 'd', 'ee']
  expect(await service.getPluginTranslate('s', request(inputs))).toEqual(
    outputs('译aa', '译b', '译c', '译d', '译ee'),
  )
  // Once the first request has failed, no later one may carry the full list again.
  expect(sent.every((texts, index) => !index || texts.length < inputs.length)).toBe(true)
  // A single text of 4 characters cannot be divided, so here the error reaches the caller.
  await expect(service.getPluginTranslate('s', request(['four']))).rejects.toThrow('too long')
})

test('after a failure only the rest is sent; after a success, or for another model, everything', async () => {
  const { service, sent } = scriptedService((texts, index) =>
    index === 1 ? new Error('down') : translated(texts),
  )
  const translate = async (modelId: string) => {
    const before = sent.length
    await service.getPluginTranslate('s', { ...inBatches, modelId })
    return sent.length - before
  }
  await expect(translate('m')).rejects.toThrow('down')
  expect(sent).toEqual([[first], [second]])
  // The other model has its own cache scope and sends all 3. Model 'm' finds the first text cached
  // and sends 2. That success clears the cache, so the last call sends 3 again.
  expect([await translate('other'), await translate('m'), await translate('m')]).toEqual([3, 2, 3])
})

test.each([
  ['during a request', false],
  ['between two requests', true],
])('a stop %s ends the call', async (_, isAnswered) => {
  const { service, sent } = scriptedService((texts) => (isAnswered ? translated(texts) : undefined))
  // The first percentage arrives after the first batch, so this stop falls between two requests.
  // In the other case no batch finishes and the handler never stops anything.
  onTestFinished(eventBus.on('translate:progress', ({ percentage }) => percentage && service.stop('run')))
  const outcome = service.getPluginTranslate('s', inBatches, { fileId: 'f' }).catch((error) => error)
  // Stopping before a request is out would end the call with nothing sent, and the expected count
  // of 1 would not hold.
  await vi.waitUntil(() => sent.length)
  if (!isAnswered) service.stop('run')
  expect(await outcome).toBeInstanceOf(TranslationCancelledError)
  expect(sent).toHaveLength(1)
})

test.each([
  ['Echo', { fileId: 'f', isStream: true }],
  ['DeepLAI', { fileId: 'f' }],
])('the plugin %s gets its limit of tokens and the options %o', async (pluginId, options) => {
  const { service, requests } = scriptedService(translated, {
    'plugin.translate': () => ({ success: false }),
  })
  // `isPlugin: false` alone does not select the AI service. `modelId` is missing, and `modelName`
  // does not replace it, so the request goes to the plugin.
  const fields = { inputs: ['a'], isPlugin: false, serviceId: 's', modelName: 'm' }
  // A plugin's failure is returned as it is, where a service's failure would be thrown.
  expect(await service.getPluginTranslate(pluginId, fields, { fileId: 'f' })).toEqual({ success: false })
  const sent = expect.objectContaining({ inputs: [{ text: 'a' }], config: { maxTokens: 2048 } })
  expect(requests).toContainEqual(['plugin.translate', pluginId, sent, options])
})

// Each row pairs a raw report with a part of the shown message. The reason is found both at the
// top level of the JSON and under `error`, and a body that is not JSON is shown as it came.
test.each([
  ['', 'The translation service failed'],
  ['Subscription canceled', 'Subscription canceled'],
  ['Provider request failed (403): {"code":30001,"message":"no"}', 'balance is too low'],
  ['Provider request failed (403): {"error":{"message":"Insufficient Balance"}}', 'balance is too low'],
  ['Provider request failed (401): {"error":{"message":"Wrong key"}}', 'Translation failed: Wrong key'],
  ['Provider request failed (500): bad\ngateway', 'Translation failed: bad\ngateway'],
])('the failure "%s" is shown with its reason', (report, text) => {
  expect(normalizeServiceTranslateError(report)).toContain(text)
})
