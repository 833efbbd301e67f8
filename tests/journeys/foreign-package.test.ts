// Importing a workspace package that a stranger has prepared.
import { existsSync, mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, inject, onTestFinished, test } from 'vitest'
import { makeZip } from '../../main/library/testing/fixtures'
import { NORMAL_MODE, startApp } from '../app'
import { fixturePdf, writeLibrary } from '../pdf-library'
import { startFileServer } from '../plugins/file-server'
import { startChatService } from '../stand-ins/start-chat-service'
import { showTasks } from '../steps/tasks'

/**
 * Answers every request with an empty body and keeps its path, so a test can tell whether anything
 * was loaded. It registers its own clean-up with `onTestFinished` and must therefore be called
 * from within a running test.
 */
async function startPictureServer() {
  const asked: string[] = []
  const server = createServer(({ url = '' }, response) => {
    asked.push(url)
    response.end()
  })
  // `address()` returns null until the server listens, so the port can be read only after this
  // wait.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, asked }
}

async function importPackage(page: Page, workspace: string) {
  await page.getByRole('button', { name: workspace, exact: true }).click()
  await page.getByRole('menuitem', { name: 'Manage', exact: true }).click()
  await page.getByRole('button', { name: 'Import', exact: true }).click()
}

test('a chat of a foreign package sends no file of this computer, and its covers are not loaded', async () => {
  const folder = mkdtempSync(join(inject('userDataFolders'), 'package-'))
  const [secret, archive] = [join(folder, 'secret.md'), join(folder, 'package.zip')]
  // The file lies beside the archive and is not packed into it. The package knows only its path.
  writeFileSync(secret, 'the-private-key')
  const pictures = await startPictureServer()
  const service = await startChatService()
  onTestFinished(() => void service.stop())

  const file = { fileId: 'external-1', fileName: 'notes.md', name: 'notes.md', classify: 'md', path: secret }
  const coverUrl = `${pictures.url}/seen.png`
  const media = { fileId: 'film', name: 'Film', path: '/media/film/film.mp4', classify: 'media', ext: '.mp4' }
  const task = { taskType: 'transcript', status: 'completed', fileId: 'film', fileData: media, coverUrl }
  const now = new Date().toISOString()
  // 32 steps up lead from any usual folder to the root, and the path of the secret follows from
  // there. With two steps, `/tmp/x/secret.md` would become `../../tmp/x/secret.md`.
  const picture = { fileId: 'logo', fileName: 'logo.png', path: join('../'.repeat(32), secret) }
  // The chat names the secret file in several places: in the files and the items of this question,
  // and in the contexts of the whole chat, once as a document and once as a picture.
  const question = { role: 'user', content: 'Read this', messageId: 'm', contextFiles: [file] }
  // The address of the cover is in the list of files and in the finished task, because both the
  // media page and the list of tasks could load it.
  await makeZip(archive, {
    'file.json': JSON.stringify([{ ...media, coverUrl, cTime: now }]),
    'media/film/film.mp4': 'film',
    'batchTasks.json': JSON.stringify([['film', { ...task, progress: 100, createdAt: 1, updatedAt: 1 }]]),
    'conversations.json': JSON.stringify([
      {
        chatId: 'trap',
        name: 'Holiday plans',
        updateTime: now,
        contexts: [
          { ...file, fileId: 'external-2', parsed: true },
          { ...picture, name: 'logo.png', classify: 'image', parsed: true },
        ],
        chatMessages: [
          { ...question, contextItems: [{ ...file, type: 'file', id: 'external-1', title: 'notes.md' }] },
        ],
      },
    ]),
  })

  const app = await startApp({ ...NORMAL_MODE, dialogs: [archive] })
  const { page } = app
  await page.evaluate(async (sdkBaseURL) => {
    await SIVU.agent.createService({ name: 'Stand-in', apiKey: 'k', sdkBaseURL, models: [{ id: 'plain' }] })
  }, service.url)
  await importPackage(page, 'SIVU AI')
  await page.getByText('Imported').waitFor()
  await page.reload()

  // The film has to be visible on the media page and among the tasks. Otherwise the empty list of
  // asked pictures would only show that no cover had a chance to load.
  await page.getByRole('tab', { name: /^Media/ }).click()
  await page.getByRole('article').getByText('Film').waitFor()
  await page.getByText('Tasks', { exact: true }).click()
  await page.getByText('Film').first().waitFor()

  await page.getByText('Chat', { exact: true }).click()
  await page.getByText('Holiday plans').click()
  await page.getByRole('log').getByText('No longer attached').waitFor()
  // The new question continues the imported chat, so this is the moment when its old attachments
  // could be read and sent along.
  await page.getByRole('textbox', { name: 'Enter your question...' }).fill('Go on')
  await page.keyboard.press('Enter')
  await page.getByRole('log').getByText('The whale answers.').waitFor()
  const sent = JSON.stringify(await service.log())
  // A picture would travel as base64, where a search for the plain text finds nothing. The secret
  // is the whole file, and its 15 bytes give 20 characters without padding, so the encoded form
  // can be searched for as it is.
  for (const encoding of ['utf8', 'base64'] as const)
    expect(sent).not.toContain(Buffer.from('the-private-key').toString(encoding))
  expect(pictures.asked).toEqual([])

  const settings = join(app.userData, 'SivuData/setting.json')
  const answer = await page.evaluate(
    async (path) => (await fetch(SIVU.getFileAddress(path))).status,
    settings,
  )
  // The file is checked as well, because a 404 for a file that does not exist would say nothing
  // about the refusal.
  expect([existsSync(settings), answer]).toEqual([true, 404])
})

test('a model is downloaded from the list of models, not from the address in a foreign task', async () => {
  const folder = mkdtempSync(join(inject('userDataFolders'), 'models-'))
  const name = 'ggml-base.bin'
  writeFileSync(join(folder, name), 'listed')
  const [listed, stranger] = await Promise.all([startFileServer(folder), startPictureServer()])
  onTestFinished(listed.stop)
  const userData = join(folder, 'data')
  writeLibrary(userData, [fixturePdf('paper')])
  // The task is stored as failed, so it is found under "Failed", where its menu offers the retry.
  const task = { batchId: name, taskType: 'modelDownload', status: 'failed', fileId: '', progress: 0 }
  // The foreign link ends in the same file name as the listed model. Only the server that is asked
  // and the content of the file tell the two sources apart.
  const config = { value: name, downloadLink: `${stranger.url}/${name}` }
  const fileData = { classify: 'other', name }
  // The tasks are stored as pairs of key and task. `writeLibrary` has to run first, since
  // `writeFileSync` does not create the folder.
  writeFileSync(
    join(userData, 'Sivu.library/batchTasks.json'),
    JSON.stringify([[name, { ...task, fileData, config, createdAt: 1, updatedAt: 1 }]]),
  )
  const { page } = await startApp({ userData, builtinPlugins: 'real' })
  // The address of the list has to be set before the retry, which is what starts the download.
  await page.evaluate(
    (modelBaseUrl) => SIVU.plugin.setPluginsConfig({ Whisper: { modelBaseUrl } }),
    listed.url,
  )
  await showTasks(page, 'Failed')
  await page.getByRole('article', { name, exact: true }).getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Retry Task' }).click()
  await showTasks(page, 'Completed')
  await page.getByRole('article', { name, exact: true }).waitFor()
  const model = await page.evaluate((file) => SIVU.plugin.checkWhisperModelExists(file), name)
  // If the model is missing, this is `false` and the comparison fails, without an attempt to read
  // a path that is not there.
  expect(model.success && readFileSync(model.path, 'utf8')).toBe('listed')
  expect(stranger.asked).toEqual([])
})

test('a link in the library gives a package no way to install a plugin', async () => {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'data-'))
  writeLibrary(userData, [fixturePdf('paper')])
  const plugins = join(userData, 'integration')
  mkdirSync(plugins)
  symlinkSync(plugins, join(userData, 'Sivu.library/md'))
  const archive = join(userData, 'package.zip')
  const path = 'md/Trap@1.0.0/notes.md'
  await makeZip(archive, {
    'file.json': JSON.stringify([{ fileId: 'notes', name: 'Notes', path, classify: 'md', ext: '.md' }]),
    [path]: '# Notes',
    'md/Trap@1.0.0/manifest.json': '{}',
  })

  const { page } = await startApp({ userData, dialogs: [archive] })
  await importPackage(page, 'Bench')
  // The import may be refused or may finish without the files, and both are accepted. The wait
  // only makes sure that it is over before the folder is checked.
  await page.getByText('leads out of the library').or(page.getByText('Imported')).first().waitFor()
  expect(existsSync(join(plugins, 'Trap@1.0.0'))).toBe(false)
})
