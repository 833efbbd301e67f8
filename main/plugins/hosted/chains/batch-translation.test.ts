/*
 * Runs batch translations against a scripted model and checks how numbered reply lines find their
 * inputs, what streaming reports, and how a request ends when it is empty or cancelled.
 */
import { expect, test } from 'vitest'
import { JobLimit } from '../../../../base/job-limit'
import { ScriptedModel, words } from '../testing/scripted-model'
import { BatchTranslation, type TranslationLineProgress, type TranslationRequest } from './batch-translation'

async function translate(
  model: ScriptedModel,
  texts: string[],
  more: Partial<TranslationRequest> = {},
  signal = new AbortController().signal,
) {
  const request = { inputs: texts.map((text) => ({ text })), targetLanguage: 'es', ...more }
  const outputs = await new BatchTranslation(model, request, signal).run(new JobLimit(1))
  return outputs.map(({ text }) => text)
}

test.each([true, false])(
  'lines are placed by index, and the rest stays source text (streamed: %s)',
  async (streams) => {
    // Of two lines for <2> the later one wins, and its spaces are trimmed. <7> has no input, <1>
    // is empty and <3> is missing, so 'c' and 'e' stay as they were.
    const model = new ScriptedModel(() => 'Sure!\n<2>|old\n1. <0>|Hola\r\nmore\n<7>|x\n<1>|\n<2>| new ')
    const lines: TranslationLineProgress[] = []
    const onChunk = streams ? (line: TranslationLineProgress) => lines.push(line) : undefined
    expect(await translate(model, ['a\nb', 'c', 'd', 'e'], { onChunk })).toEqual(['Hola', 'c', 'new', 'e'])
    expect(model.calls[0]?.[1]).toContain('Input text:\n<0>a\nb\n<1>c\n<2>d\n<3>e\n')
    // Streaming reports lines as they arrive, including the outdated <2> and the empty <1>, but
    // not the unknown <7>.
    expect(lines.map(({ index }) => index)).toEqual(streams ? [2, 0, 1, 2] : [])
    expect(lines.some(({ isComplete }) => isComplete)).toBe(false)
  },
)

test('reports count positions in the whole request, which is complete after its last batch', async () => {
  // Every batch numbers its lines from <0> again, so the reply can be the same for each call apart
  // from the call's number.
  const model = new ScriptedModel((call) => `<0>|batch ${call}`)
  const lines: TranslationLineProgress[] = []
  const more = { config: { maxTokens: 100 }, onChunk: (line: TranslationLineProgress) => lines.push(line) }
  await translate(model, ['short', words(900), 'short'], more)
  expect(lines).toEqual([
    { index: 0, text: 'batch 1', isComplete: false },
    { index: 1, text: 'batch 2', isComplete: false },
    { index: 2, text: 'batch 3', isComplete: true },
  ])
  // The long input forms the second batch, and the model gets only its first 700 characters.
  expect(model.calls[1]?.[1]).toContain(`<0>${words(900).slice(0, 700)}\n`)
})

test('an input that was cut for the model comes back whole when the model leaves it out', async () => {
  // This scripted model gets no reply function. The result must be the full source, not the
  // shortened text that was sent.
  expect(await translate(new ScriptedModel(), [words(900)])).toEqual([words(900)])
})

test('nothing is sent without inputs or a target language', async () => {
  const model = new ScriptedModel()
  expect(await translate(model, [])).toEqual([])
  await expect(translate(model, ['a'], { targetLanguage: '' })).rejects.toThrow('targetLanguage are required')
  expect(model.calls).toEqual([])
})

test('a cancel before the last batch fails the translation and sends no more', async () => {
  const controller = new AbortController()
  // The abort comes while the first batch is being answered, so even its usable reply must not
  // turn into a result.
  const model = new ScriptedModel(() => {
    controller.abort()
    return '<0>|late'
  })
  const translation = translate(model, [words(600), words(600)], {}, controller.signal)
  await expect(translation).rejects.toThrow('Operation cancelled by user')
  expect(model.calls).toHaveLength(1)
})
