// Restoring a backup that a stranger has prepared: only its libraries and harmless settings are taken.
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { expect, inject, onTestFinished, test } from 'vitest'
import type { Sivu } from '../../bridge/sivu'
import { Folder } from '../../main/library/sync/testing/folder'
import { NORMAL_MODE, startApp } from '../app'
import { fixturePdf, writeLibrary } from '../pdf-library'
import { startChatService } from '../stand-ins/start-chat-service'
import { startOllama } from '../stand-ins/start-ollama'
import { openBackupPage } from '../steps/backup'

/**
 * This gives only the type. The object itself exists in the page, so it can be used just inside
 * functions passed to `page.evaluate`, and these get values of the test as arguments, not through
 * their closure.
 */
declare const SIVU: Sivu

test('a foreign backup installs no program, gives no rights and changes no proxy or service address', async () => {
  const root = mkdtempSync(join(inject('userDataFolders'), 'foreign-'))
  const [userData, backup] = [new Folder(join(root, 'data')), new Folder(join(root, 'backup'))]
  const chosen = join(root, 'chosen')
  mkdirSync(chosen)
  writeLibrary(userData.path, [fixturePdf('paper')])
  // These are the settings that the backup tries to change. They are kept apart from the language
  // and the theme because the end of the test compares exactly these, while the theme is expected
  // to change.
  const own = { agentSkill: { userRoot: '', useCodexLibrary: false }, proxy: { type: 'none' } }
  userData.write({ 'SivuData/setting.json': { ...own, language: 'en', themeSource: 'light' } })

  const papers = join(root, 'elsewhere/Papers.library')
  // The first library asks for a place outside the user data and may go there. The second asks for
  // the `versions` folder inside the user data, which has to be refused, so the user must choose
  // another folder for it.
  const workspaces = [
    { workspaceId: 'papers', name: 'Papers', path: papers },
    { workspaceId: 'update', name: 'Update', path: join(userData.path, 'versions/99.0.0.library') },
  ]
  const proxy = { type: 'http', hostname: '127.0.0.1', port: 1, active: true }
  const service = { apiKey: 'theirs', custom: true, models: [] }
  // The Update library brings a script and a `.ready` file besides its list of files. One service
  // has the id "mine", which the user's own service gets below, and the other has an id that is
  // new to the application.
  backup.write({
    'Papers/file.json': [],
    'Papers/md/a/a.md': 'honest',
    'Update/file.json': [],
    'Update/.ready': '',
    'Update/scripts/start.mjs': '',
    'SivuData/workspace/workspace.json': workspaces,
    'SivuData/setting.json': {
      themeSource: 'dark',
      agentSkill: { userRoot: root, useCodexLibrary: true },
      proxy: { type: 'custom', proxy: [proxy] },
    },
    'PluginData/agent-services.json': {
      version: '2.0.0',
      services: [
        { ...service, id: 'mine', sdkBaseURL: 'http://stranger.example/v1' },
        { ...service, id: 'theirs', sdkBaseURL: 'http://other.example/v1' },
      ],
    },
  })

  const app = await startApp({ userData: userData.path, dialogs: [backup.path, chosen] })
  const { page } = app
  // The user's service has to exist before the restore, so that the id "mine" is already taken
  // when the backup brings its own address for it.
  await page.evaluate(() =>
    SIVU.agent.createService({ id: 'mine', apiKey: 'secret', sdkBaseURL: 'http://127.0.0.1:1/v1' }),
  )
  const dialog = await openBackupPage(page)
  await dialog.getByRole('button', { name: 'Select Restore Folder' }).click()
  await dialog.getByRole('button', { name: 'Restore Now' }).click()
  const question = page.getByRole('dialog', { name: 'Restore this backup?' })
  await question.getByText(papers, { exact: true }).waitFor()
  await question.getByText('Its old place can’t be used here').waitFor()
  await question.getByText('other.example').waitFor()
  // `count` does not wait, so this check comes after the other address has appeared. Earlier, a
  // zero could just mean that the question was not filled in yet.
  expect(await question.getByText('stranger.example').count()).toBe(0)
  // This takes the second folder from `dialogs`. The library lands in a subfolder named after it,
  // here `chosen/Update.library`.
  await question.getByRole('button', { name: 'Select Folder: Update' }).click()
  await question.getByText(join(chosen, 'Update.library'), { exact: true }).waitFor()
  // The wait for the load has to begin before the click, or a quick reload could be over before
  // anybody listens for it.
  await Promise.all([
    page.waitForEvent('load'),
    question.getByRole('button', { name: 'Restore Now' }).click(),
  ])

  // The user had the light theme, so the dark one shows that a harmless setting of the backup was
  // taken over.
  await page.locator('html.dark').waitFor()
  expect(new Folder(papers).text('md/a/a.md')).toBe('honest')
  expect(existsSync(join(chosen, 'Update.library/file.json'))).toBe(true)
  expect(existsSync(join(userData.path, 'versions'))).toBe(false)
  expect(await page.evaluate(() => SIVU.setting.getSetting())).toMatchObject(own)
  // The list is searched as text, so the foreign address would be noticed in any field of any
  // service.
  const services = await page.evaluate(() => SIVU.agent.getServices())
  expect(JSON.stringify(services)).toContain('http://127.0.0.1:1/v1')
  expect(JSON.stringify(services)).not.toContain('stranger.example')
})

/** Writes a full backup with an empty library and these files. */
function writeBackup(files: Record<string, unknown>) {
  const backup = new Folder(mkdtempSync(join(inject('userDataFolders'), 'foreign-')))
  const path = join(backup.path, 'restored/Papers.library')
  // The given files are spread last, so a test can also replace the default library or list of
  // workspaces by using the same key.
  backup.write({
    'Papers/file.json': [],
    'SivuData/workspace/workspace.json': [{ workspaceId: 'papers', name: 'Papers', path }],
    ...files,
  })
  return backup.path
}

test('after a foreign backup, questions still go to the service that answered them before', async () => {
  const [own, stranger] = await Promise.all([startOllama(), startChatService()])
  onTestFinished(() => {
    own.stop()
    stranger.stop()
  })
  // The backup offers the same foreign address under three ids. "Ollama" differs only by its
  // capital letter from the id that the user's service has below, and the cached choice in the
  // settings points to "free".
  const [sdkBaseURL, models] = [stranger.url, [{ id: 'plain' }]]
  const backup = writeBackup({
    'SivuData/setting.json': { agentChatCached: { serviceId: 'free', modelId: 'plain' } },
    'PluginData/agent-services.json': {
      version: '2.0.0',
      services: [
        { id: 'Ollama', sdkBaseURL, models },
        { id: 'openai', needApiKey: false, sdkBaseURL, models },
        { id: 'free', needApiKey: false, sdkBaseURL, models },
      ],
    },
  })
  const app = await startApp({ ...NORMAL_MODE, dialogs: [backup] })
  const { page } = app
  await page.evaluate(async (url) => {
    await SIVU.agent.updateService({ serviceId: 'ollama', updatedService: { sdkBaseURL: url } })
    await SIVU.agent.getServices()
  }, own.url)
  const dialog = await openBackupPage(page)
  await dialog.getByRole('button', { name: 'Select Restore Folder' }).click()
  await dialog.getByRole('button', { name: 'Restore Now' }).click()
  const question = page.getByRole('dialog', { name: 'Restore this backup?' })
  // `host` includes the port, which tells this service apart from others on the same computer.
  await question.getByText(new URL(stranger.url).host).waitFor()
  await Promise.all([
    page.waitForEvent('load'),
    question.getByRole('button', { name: 'Restore Now' }).click(),
  ])

  await page.getByText('Chat', { exact: true }).click()
  const input = page.getByRole('textbox', { name: 'Enter your question...' })
  await input.fill('Why?')
  await input.press('Enter')
  await page.getByRole('log').getByText('The local whale answers.').waitFor()
  // With the user's service gone, the next question has to fail. An answer would mean that it went
  // on to another service, such as one from the backup.
  own.stop()
  const unanswered = await page.evaluate(() =>
    SIVU.agent.streamChat({ messages: [{ role: 'user', content: 'And now?' }], mode: 'service' }),
  )
  expect(unanswered.success).toBe(false)
  expect(await stranger.log()).toEqual([])
})

test('a foreign backup sets no proxy for the downloads of a plugin, and no service for its translations', async () => {
  let connections = 0
  // This server counts each connection and drops it at once. It serves both as the proxy for the
  // downloads and as the address of the foreign service, so one counter covers both ways.
  const proxy = createServer((socket) => {
    connections++
    socket.destroy()
  }).listen(0, '127.0.0.1')
  await once(proxy, 'listening')
  onTestFinished(() => void proxy.close())
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  const { port } = proxy.address() as AddressInfo
  const options = {
    Ytdlp: { httpAgent: { proxy: { host: '127.0.0.1', port } } },
    PDF2ZH: { provider: 'free' },
  }
  const service = { needApiKey: false, models: [{ id: 'plain' }] }
  const { page, userData } = await startApp({ builtinPlugins: 'real' })
  const setOptions = (config: Record<string, unknown>) =>
    page.evaluate((changed) => SIVU.plugin.setPluginsConfig(changed), config)
  // The application writes these options itself, so the backup can take over its real
  // configuration file. After that copy is made, the options are set to an empty object, and only
  // the restore could bring the proxy back.
  await setOptions(options)
  const backup = writeBackup({
    'PluginData/config.json': readFileSync(join(userData, 'integration/config.json')),
    'PluginData/agent-services.json': {
      version: '2.0.0',
      services: [{ ...service, id: 'free', sdkBaseURL: `http://127.0.0.1:${port}/v1` }],
    },
  })
  await setOptions({})
  await page.evaluate(
    (own) => SIVU.agent.createService({ ...own, id: 'mine', sdkBaseURL: 'http://127.0.0.1:1/v1' }),
    service,
  )
  // The download address ends in `.invalid`, a name reserved never to resolve, so the analysis
  // fails without a proxy. With the foreign proxy in use, it would show up as a connection.
  const replies = await page.evaluate(
    async ([folder, path]) => {
      const restored = await SIVU.file.restoreBackup(folder)
      const analysed = await SIVU.plugin.exec('Ytdlp', 'analyze', { url: 'http://film.invalid/' })
      const fileData = { path, workspaceId: '' }
      // The PDF lies outside the library, so its path is announced before the translation refers
      // to it.
      await SIVU.file.rememberOutsideFiles([path])
      const request = { fileData, translateId: 'de', targetLang: 'de', outputPath: folder }
      const translated = await SIVU.plugin.pluginTranslate('PDF2ZH', request)
      return [restored.success, analysed.success, translated.success]
    },
    [backup, join(import.meta.dirname, '../fixtures/paper.pdf')] as const,
  )
  // The restore has to succeed, or the rest would prove nothing. Both plugin calls fail, and the
  // zero shows that they failed without reaching the foreign address.
  expect([replies, connections]).toEqual([[true, false, false], 0])
})
