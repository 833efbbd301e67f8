// The hosted AI service through the real program, on both of its interfaces.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, describe, expect, test } from 'vitest'
import type { PluginChatRequest } from '../../bridge/plugins'
import { shareApp } from '../app'
import { startChatService } from '../stand-ins/start-chat-service'

const KEY = 'key-of-the-account'
const ANSWER = 'Grüße, 世界 😀. The whale answers.'

/**
 * The service has to run before the application is set up, because its address goes into the
 * environment of the application. Only the origin is passed, without the path.
 */
const service = await startChatService()
afterAll(() => service.stop())
const app = shareApp({ env: { SIVU_API_URL: new URL(service.url).origin, SIVU_API_KEY: KEY } })

// Both plugins run the same tests against one service and one application. A test that counts
// requests therefore has to clear the log first.
describe.each(['Sivu/gpt', 'Sivu/gemini'])('%s', (pluginId) => {
  /** With `stops`, the page stops the request as soon as the first words have arrived. */
  const ask = (request: PluginChatRequest, stops = false) =>
    app().page.evaluate(
      async ({ pluginId, request, stops }) => {
        let shown = ''
        SIVU.handleMessage((_event, { type, data }) => {
          if (type !== 'chat:progress') return
          // Each progress message carries the whole text so far, so the last one replaces the
          // earlier ones. The stop names the same signal id, "chat", as the request below.
          shown = (data as { fullMessage: string }).fullMessage
          if (stops) SIVU.plugin.stopChat({ pluginId, type: 'chat', signalId: 'chat' })
        }, 'test')
        const { success, ...reply } = await SIVU.plugin.chat(pluginId, request, 'chat')
        return { success, text: 'data' in reply ? reply.data : reply.error.message, shown }
      },
      { pluginId, request, stops },
    )

  const translate = (modelName: string) =>
    app().page.evaluate(
      async ({ pluginId, modelName }) => {
        const lines: unknown[] = []
        SIVU.handleMessage((_event, { type, data }) => {
          if (type === 'translate:progress') lines.push((data as { message: unknown }).message)
        }, 'test')
        const request = {
          inputs: [{ text: 'one' }, { text: 'two' }],
          targetLanguage: 'zh',
          modelName,
          signalId: 'page',
        }
        return { reply: await SIVU.plugin.translate(pluginId, request, { isStream: true }), lines }
      },
      { pluginId, modelName },
    )

  test('translates lines that arrive out of order', async () => {
    // The second line arrives first and is reported first, with index 1, but the reply follows the
    // order of the inputs.
    expect(await translate('plain')).toEqual({
      reply: { success: true, data: [{ text: '译：one' }, { text: '译：two' }] },
      lines: [
        { index: 1, text: '译：two', isComplete: false },
        { index: 0, text: '译：one', isComplete: true },
      ],
    })
  })

  test('returns no source text in place of a translation that failed or was stopped', async () => {
    expect((await translate('cut')).reply).toMatchObject({
      success: false,
      error: { message: 'The connection broke' },
    })
    await service.clearLog()
    const stopped = translate('slow')
    // The translation is not awaited yet. The stop is sent only once the service has received the
    // request, so that a running request is stopped.
    await expect.poll(() => service.log()).toHaveLength(1)
    await app().page.evaluate(
      (pluginId) => SIVU.plugin.stopChat({ pluginId, type: 'translate', signalId: 'page' }),
      pluginId,
    )
    expect((await stopped).reply).toEqual({ success: false })
  })

  test('answers a question over files that are larger than the context', async () => {
    const fileList = ['whale', 'engine'].map((word) => ({ fileId: word, name: word, path: `/${word}.txt` }))
    // This makes 600,000 characters for "whale " and 700,000 for "engine ".
    for (const { path, name } of fileList)
      writeFileSync(join(app().userData, 'Sivu.library', path), `${name} `.repeat(100_000))
    await service.clearLog()
    const { success, text, shown } = await ask({ query: 'Why?', modelName: 'plain', fileList })
    expect([success, text]).toEqual([true, ANSWER])
    const [, ...streamedCalls] = await service.log()
    // The first call is left out of the count. Each of the others streams one answer into the
    // shown text, while the final reply holds the answer only once.
    expect(shown).toBe(ANSWER.repeat(streamedCalls.length))
    // The doubled words occur only in the contents of the files, so a mere mention of a file name
    // does not count.
    const holdsBothFiles = (body: string) => body.includes('whale whale') && body.includes('engine engine')
    expect(streamedCalls.map(({ body }) => JSON.stringify(body)).some(holdsBothFiles)).toBe(false)
  })

  test('stops in the middle of an answer', async () => {
    await service.clearLog()
    const stopped = await ask({ query: 'Why?', modelName: 'slow' }, true)
    expect(stopped).toEqual({
      success: false,
      text: 'Chat request aborted',
      shown: expect.stringMatching(/^(word\d+ )+$/),
    })
    // The service may notice the closed connection a little later than the page gets its reply, so
    // the log is polled.
    await expect.poll(() => service.log()).toMatchObject([{ end: 'closed by client or cut' }])
  })

  test('reports a refused key without showing it', async () => {
    const refused = await ask({ query: 'Why?', modelName: 'e401' })
    // Two wordings are accepted, since the test runs on both interfaces.
    expect(refused).toMatchObject({
      success: false,
      text: expect.stringMatching(/Incorrect API key|status: 401/),
    })
    const logs = join(app().userData, 'logs')
    const logged = readdirSync(logs).map((name) => readFileSync(join(logs, name), 'utf8'))
    // The error has to be in the log. Without this check, an empty log would also pass the search
    // for the key.
    expect(logged.join()).toContain(refused.text)
    expect(JSON.stringify([refused, logged, app().output])).not.toContain(KEY)
  })
})
