// Importing a workspace package that a stranger has prepared.
import { existsSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, inject, onTestFinished, test } from 'vitest'
import { makeZip } from '../../main/library/testing/fixtures'
import { NORMAL_MODE, startApp } from '../app'
import { startChatService } from '../stand-ins/start-chat-service'

async function startPictureServer() {
  const asked: string[] = []
  const server = createServer(({ url = '' }, response) => {
    asked.push(url)
    response.end()
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, asked }
}

test('a chat of a foreign package sends no file of this computer, and its covers are not loaded', async () => {
  const folder = mkdtempSync(join(inject('userDataFolders'), 'package-'))
  const [secret, archive] = [join(folder, 'secret.md'), join(folder, 'package.zip')]
  writeFileSync(secret, 'the-private-key')
  const pictures = await startPictureServer()
  const service = await startChatService()
  onTestFinished(() => void service.stop())

  const file = { fileId: 'external-1', fileName: 'notes.md', name: 'notes.md', classify: 'md', path: secret }
  const coverUrl = `${pictures.url}/seen.png`
  const media = { fileId: 'film', name: 'Film', path: '/media/film/film.mp4', classify: 'media', ext: '.mp4' }
  const task = { taskType: 'transcript', status: 'completed', fileId: 'film', fileData: media, coverUrl }
  const now = new Date().toISOString()
  const question = { role: 'user', content: 'Read this', messageId: 'm', contextFiles: [file] }
  await makeZip(archive, {
    'file.json': JSON.stringify([{ ...media, coverUrl, cTime: now }]),
    'media/film/film.mp4': 'film',
    'batchTasks.json': JSON.stringify([['film', { ...task, progress: 100, createdAt: 1, updatedAt: 1 }]]),
    'conversations.json': JSON.stringify([
      {
        chatId: 'trap',
        name: 'Holiday plans',
        updateTime: now,
        contexts: [{ ...file, fileId: 'external-2', parsed: true }],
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
  await page.getByRole('button', { name: 'SIVU AI', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Manage', exact: true }).click()
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  await page.getByText('Imported').waitFor()
  await page.reload()

  await page.getByRole('tab', { name: /^Media/ }).click()
  await page.getByRole('article').getByText('Film').waitFor()
  await page.getByText('Tasks', { exact: true }).click()
  await page.getByText('Film').first().waitFor()

  await page.getByText('Chat', { exact: true }).click()
  await page.getByText('Holiday plans').click()
  await page.getByRole('log').getByText('No longer attached').waitFor()
  await page.getByRole('textbox', { name: 'Enter your question...' }).fill('Go on')
  await page.keyboard.press('Enter')
  await page.getByRole('log').getByText('The whale answers.').waitFor()
  expect(JSON.stringify(await service.log())).not.toContain('the-private-key')
  expect(pictures.asked).toEqual([])

  const settings = join(app.userData, 'SivuData/setting.json')
  const answer = await page.evaluate(
    async (path) => (await fetch(SIVU.getFileAddress(path))).status,
    settings,
  )
  expect([existsSync(settings), answer]).toEqual([true, 404])
})
