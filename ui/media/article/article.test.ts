// @vitest-environment jsdom
import '../../dev/test-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Stores } from '../../common/inject'
import type { TranslateStartParams } from '../../translation'
import { type ScriptedReply, scriptedService, translated } from '../../translation/testing/scripted-service'
import { cue, openRecording } from '../testing/open-recording'
import { Article, getArticleTranslateText } from './article'
import { cutArticle } from './article-pieces'

const params = {
  translateId: 'de-x',
  signalId: 'signal',
  pluginId: 'x',
  serviceId: 'x',
  modelId: 'm',
  lang: 'de',
  providerType: 'service',
  useServiceRuntime: true,
} as TranslateStartParams

const shortTalk = [cue(1, 'Hello,\n world'), cue(2, '你好'), cue(3, '世界')]

async function openArticle(replyTo: (texts: string[]) => ScriptedReply, transcriptInfo = shortTalk) {
  const recording = await openRecording({
    transcriptInfo,
    mediaSubtitleArticleTranslates: [['de-x', [{ text: 'vorher' }]]],
  })
  const services = { mediaSubtitleStore: recording.store, translateService: scriptedService(replyTo).service }
  const article = new Article(recording.session, services as unknown as Stores)
  return { ...recording, article }
}

test('the article is translated as one text and shown below the original', async () => {
  const { article, stored } = await openArticle(translated)
  await article.translateArticleText(params)
  expect(article.shownText).toBe('Hello, world你好世界\n\n译Hello, world你好世界')
  expect(stored('mediaSubtitleArticleTranslates')).toEqual([['de-x', [{ text: '译Hello, world你好世界' }]]])
  await article.delete('de-x')
  expect([article.shownText, stored('mediaSubtitleArticleTranslates')]).toEqual(['Hello, world你好世界', []])
})

test('an hour of speech is translated in pieces, which are stored in their order', async () => {
  const requests: string[][] = []
  const sentences = Array.from({ length: 300 }, (_, index) => cue(index, `This is sentence number ${index}.`))
  const { article, stored } = await openArticle((texts) => {
    requests.push(texts)
    return translated(texts)
  }, sentences)
  await article.translateArticleText(params)
  const sent = requests.flat()
  expect(sent.length).toBeGreaterThan(3)
  expect(Math.max(...sent.map(({ length }) => length))).toBeLessThan(2100)
  const [[, pieces]] = stored('mediaSubtitleArticleTranslates') as [[string, { text: string }[]]]
  expect(pieces.map(({ text }) => text)).toEqual(sent.map((text) => `译${text}`))
})

test.each<[string, ScriptedReply]>([
  ['cancelled', undefined],
  ['failed', new Error('No money left')],
])('after a %s translation the earlier one is back', async (_, reply) => {
  onTestFinished(vi.spyOn(console, 'error').mockImplementation(() => {}).mockRestore)
  const { article, session, stored } = await openArticle(() => reply)
  article.show({ mode: 'translated', translateId: 'de-x' })
  const run = article.translateArticleText(params)
  if (!reply) session.job?.cancel()
  await run
  expect([article.shownText, session.job]).toEqual(['vorher', undefined])
  expect(stored('mediaSubtitleArticleTranslates')).toEqual([['de-x', [{ text: 'vorher' }]]])
})

test.each([
  [[{ text: 'One' }, 'two'], 'One two'],
  [{ text: 'Alone' }, 'Alone'],
  [undefined, ''],
])('a stored translation %j reads "%s"', (stored, text) => {
  expect(getArticleTranslateText(stored)).toBe(text)
})

test.each([
  ['sentences', 'One costs 3.5 euros. '.repeat(500), /euros\. $/],
  ['words without a full stop', 'one two three '.repeat(500), /\s$/],
  ['Chinese without any sign', '光'.repeat(9000), /光$/],
])('%s are cut into pieces that are the same text together', (_, text, end) => {
  const pieces = cutArticle(text)
  expect(pieces.join('')).toBe(text)
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThan(2100)
  for (const piece of pieces) expect(piece).toMatch(end)
})
