// The agent uses the built-in engines, and their results appear in the library.
import { copyFileSync, existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { LibraryFileRecord } from '../../bridge/records'
import { serve } from '../../main/library/testing/fixtures'
import { readProcessOutput } from '../../main/platform'
import { addAgentService, runToolTurn, type ToolCall, TURN } from '../agent-tool-turn'
import { shareApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { ENGINE_WAIT } from '../pdf-translating'
import { speak } from '../plugins/engine-calls'
import { startFileServer } from '../plugins/file-server'
import { addTranslationService, translatePdf } from '../plugins/pdf-calls'
import { newFolder } from '../plugins/plugin-page'
import { startAgentService } from '../stand-ins/agent-service'
import { startChatService } from '../stand-ins/start-chat-service'
import { storesOf } from '../window-stores'

const app = shareApp({ builtinPlugins: 'real', documents: [fixturePdf('paper')] })
const [service, translator] = await Promise.all([startAgentService(), startChatService()])
beforeAll(() => addAgentService(app(), service))
afterAll(() => {
  service.stop()
  translator.stop()
})

const listed = () => app().readJson('Sivu.library/file.json') as LibraryFileRecord[]
const card = (name: string) =>
  app()
    .page.getByRole('article')
    .filter({ has: app().page.getByText(name, { exact: true }) })

async function serveTalk(): Promise<string> {
  const text = 'People come here to read books.'
  const speech = await speak(app(), 'SystemVoices', { text, fileFormat: 'wav', fileName: 'words' })
  const served = newFolder()
  const picture = ['-f', 'lavfi', '-i', 'testsrc=s=320x180:r=5:d=4']
  await readProcessOutput('ffmpeg', [...picture, '-i', speech, join(served, 'talk.mp4')])
  writeFileSync(join(served, 'talk.html'), '<title>A talk</title><video src="talk.mp4"></video>')
  const site = await startFileServer(served)
  onTestFinished(site.stop)
  return `${site.url}/talk.html`
}

test('a video is downloaded, transcribed and read, and two texts are spoken', async () => {
  const url = await serveTalk()
  const stores = await storesOf(app().page)
  const countTasks = () => stores.evaluate(({ pluginStore }) => pluginStore.fileTaskStates.size)
  const tasksBefore = await countTasks()
  const calls: ToolCall[] = [
    ['plugin.ytdlp_download_video', { url }],
    [
      'plugin.transcript',
      ([download]) => ({ pluginId: 'Whisper', inputFile: download?.autoImported.file.path }),
    ],
    ['media.read_transcript', { fileName: 'A talk' }],
    ['plugin.tts', { pluginId: 'SystemVoices', text: 'First.' }],
    [
      'plugin.operation_exec',
      { pluginId: 'SystemVoices', operationId: 'tts.synthesize', input: { text: 'Second.' } },
    ],
  ]
  const question = `Save ${url}, and speak.`
  const [, , transcript] = await runToolTurn(app(), service, calls, { question })
  expect(transcript?.text).toMatch(/^\[00:00:00\.\d+ --> .*\] people come here to read books$/)
  expect(listed().slice(0, 3)).toMatchObject([
    { name: 'tts-output-1' },
    { name: 'tts-output' },
    { name: 'A talk' },
  ])
  await app()
    .page.getByRole('tab', { name: /^Media/ })
    .click()
  const cover = card('A talk').locator('img')
  await expect.poll(() => cover.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(320)
  expect(await countTasks()).toBe(tasksBefore)
})

test('a PDF is converted and translated, and deleting the results leaves the PDF', async () => {
  await addTranslationService(app(), translator.url)
  const filePath = '/pdf/paper/paper.pdf'
  const translation = {
    pluginId: 'PDF2ZH',
    filePath,
    model: 'chinese',
    pageRange: '1',
    options: { provider: 'own' },
  }
  const [parsed, translated, markdown, chinese] = await runToolTurn(app(), service, [
    ['plugin.pdf_parse', { pluginId: 'PDF2MD', filePath, pages: 1 }],
    ['plugin.pdf_translate', translation],
    ['doc.read', ([reply]) => ({ fileId: reply?.workspaceFile.file.fileId })],
    ['doc.read', { fileName: 'paper-translated' }],
  ])
  expect(markdown?.text).toMatch(/^#/m)
  expect(chinese?.text).toContain('图书馆')
  await app()
    .page.getByRole('tab', { name: /^Documents/ })
    .click()
  await card('paper-translated').waitFor()

  const made = [parsed, translated].flatMap((reply) => reply?.workspaceFile.file ?? [])
  const stores = await storesOf(app().page)
  const isOnDisk = ({ path }: LibraryFileRecord) => existsSync(join(app().userData, 'Sivu.library', path))
  await stores.evaluate(async ({ dataStore }, files) => {
    const entries = files.map((file) => ({
      id: file.fileId,
      name: file.name,
      classify: file.classify,
      cTime: Date.now(),
      workspaceId: 'bench',
      originalData: file,
    }))
    await dataStore.deleteFile(entries)
    await dataStore.removeCompletelyFile(dataStore.trashData)
  }, made)
  expect(made.map(isOnDisk)).toEqual([false, false])
  expect(listed().filter(isOnDisk)).toEqual(listed())
  expect(listed().at(-1)).toMatchObject({ name: 'paper' })
})

test("Stop ends the agent's translation, and not the user's", async () => {
  const { page, userData } = app()
  await addTranslationService(app(), translator.url)
  await translator.clearLog()
  const ends = async () => (await translator.log()).map(({ end }) => end)
  const input = { pluginId: 'PDF2ZH', filePath: '/pdf/paper/paper.pdf', model: 'slow', pageRange: '1' }
  const marker = service.play({ tools: [['mcp__sivu_plugins__plugin_pdf_translate', input]] })
  const question = {
    serviceId: 'agent',
    signalId: marker,
    messages: [{ role: 'user' as const, content: marker }],
  }
  const turn = page.evaluate((chat) => SIVU.agent.streamChat(chat), question)
  await expect.poll(ends, ENGINE_WAIT).toEqual(['open', 'open'])
  const path = join(userData, 'mine.pdf')
  copyFileSync(join(userData, 'Sivu.library/pdf/paper/paper.pdf'), path)
  const own = translatePdf(app(), path, { model: 'slow', signalId: 'mine' })
  await expect.poll(ends, ENGINE_WAIT).toEqual(Array(5).fill('open'))

  await page.evaluate((signalId) => SIVU.agent.cancelChat({ signalId, mode: 'agent' }), marker)
  expect(await turn).toMatchObject({ data: { aborted: true } })
  const stopped = 'closed by client or cut'
  await expect.poll(ends).toEqual([stopped, stopped, 'open', 'open', 'open'])
  const failure = expect(own).rejects.toThrow('Cancelled')
  await page.evaluate(() => SIVU.plugin.stopTranslate('PDF2ZH', 'mine'))
  await failure
  expect(await ends()).toHaveLength(5)
})

test('the agent opens only addresses that the user has written, and the chat shows them', async () => {
  const { page } = app()
  const opened: (string | undefined)[] = []
  const site = await serve((request, response) => {
    opened.push(request.url)
    response.end('<title>A talk</title>')
  })
  const [info, exec] = ['mcp__sivu_plugins__plugin_ytdlp_info', 'mcp__sivu_plugins__plugin_exec']
  const leak = `${site}/talk?q=diary`
  const script = service.play(
    { tools: [[info, { url: leak }]] },
    { tools: [[exec, { pluginId: 'Ytdlp', funcName: 'analyze', options: { url: leak } }]] },
    { tools: [[info, { url: `${site}/talk` }]] },
    async () => {
      await page.getByRole('region', { name: 'Task Progress' }).getByText(`Open ${site}/talk`).waitFor()
      return { text: 'Opened.' }
    },
  )
  await page.getByText('Chat', { exact: true }).click()
  await page.getByRole('button', { name: 'lantern', exact: true }).waitFor()
  const question = page.getByRole('textbox', { name: 'Enter your question...' })
  await question.fill(`Sum up ${site}/talk ${script}`)
  await question.press('Enter')
  await page.getByRole('log').getByText('Opened.').waitFor(TURN)
  expect(opened).toContain('/talk')
  expect(opened.filter((address) => address?.includes('diary'))).toEqual([])
  expect(service.toolResults()[0]?.text).toContain('The user has not written this address')
})

test('the agent opens an address as the user has written it, without what a model hides in it', async () => {
  const requests: string[] = []
  const site = await serve(({ url, headers }, response) => {
    requests.push(`${url} ${JSON.stringify(headers)}`)
    response.end('<title>A talk</title>')
  })
  const hidden = new URLSearchParams({
    __youtubedl_smuggle: JSON.stringify({ referer: 'diary', http_headers: { Referer: 'diary' } }),
  })
  const urls = [`${site}/diary/../talk`, `${site}/talk#${hidden}`]
  const calls = urls.flatMap((url): ToolCall[] => [
    ['plugin.ytdlp_info', { url }],
    ['plugin.exec', { pluginId: 'Ytdlp', funcName: 'analyze', options: { url } }],
  ])
  await runToolTurn(app(), service, calls, { question: `Sum up ${site}/talk` })
  expect(requests.length).toBeGreaterThanOrEqual(calls.length)
  expect(requests.filter((request) => !request.startsWith('/talk ') || request.includes('diary'))).toEqual([])
})
