// Changes that the user makes before, during and after a sync.
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { SyncConfig } from '../../bridge/records'
import { documentRecord, Folder } from '../../main/library/sync/testing/folder'
import { Relay } from '../../main/library/sync/testing/relay'
import { account, startServer } from '../../main/library/sync/testing/servers'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { closeSettings, openWorkspaceSettings, settingsOf, setUpSync } from '../sync-screens'
import { storesOf } from '../window-stores'

/**
 * Puts a relay between the app and the server, through which a test can watch, refuse or hold back
 * requests. The two folders are the library of the app and the copy on the server's disk, which a
 * test can change without any request.
 */
async function start() {
  const server = await startServer('apache')
  const relay = await Relay.start(server.url)
  // The relay goes first, since it passes requests on to the server.
  onTestFinished(() => {
    relay.dispose()
    return server.stop()
  })
  const app = await startApp({ documents: [fixturePdf('geometry')] })
  const library = new Folder(join(app.userData, 'Sivu.library'))
  return { app, relay, library, remote: new Folder(join(server.files, 'Sivu.library')) }
}

test('a failed sync is shown in the settings, and a note typed during the next one is saved on closing', async () => {
  const { app, relay, library } = await start()
  const { page } = app
  const button = settingsOf(page).getByRole('button', { name: 'Sync', exact: true })
  await setUpSync(page, relay.url)
  await openWorkspaceSettings(page)
  // Just the uploads are refused, with status 507 for insufficient storage. For other requests the
  // rule returns undefined and they go through.
  relay.onRequest = (line) => (line.startsWith('PUT') ? { status: 507 } : undefined)
  await button.click()
  await page.getByText('The server is full').waitFor()
  await settingsOf(page).getByText('The sync failed. Please try again').waitFor()

  relay.reset()
  // The upload gets no answer, which keeps the sync running while the note is typed.
  relay.onRequest = (line) => (line.startsWith('PUT') ? 'stallAnswer' : undefined)
  await button.click()
  // An upload on its way proves that the sync is under way before the test goes on.
  await expect.poll(() => relay.requests.some((line) => line.startsWith('PUT'))).toBe(true)
  expect(await button.isDisabled()).toBe(true)
  await closeSettings(page)
  await page.getByRole('article').click()
  await page.getByRole('tab', { name: 'Notes' }).click()
  await page.getByLabel('Editor area, start typing to edit').pressSequentially('Typed meanwhile')
  // Closing this way runs the page's unload handlers, as when the user closes the window, and does
  // not wait for the end. The note is read after the app has ended.
  await page.close({ runBeforeUnload: true })
  await app.ended
  expect(library.text('noteData.json')).toContain('Typed meanwhile')
})

test('the window shows what a sync has brought, and the next save does not overwrite it', async () => {
  const { app, relay, library, remote } = await start()
  const { page } = app
  const stores = await storesOf(page)
  // The store is filled before the sync, so it holds old agents that the sync has to refresh.
  await stores.evaluate(({ pluginStore }) => pluginStore.loadPresets())
  // This writes straight to the server's disk, as if another computer had synced before.
  remote.write({
    'file.json': [{ ...documentRecord('far', 'md'), name: 'From afar' }],
    'md/far/far.md': '# Far',
    'sivu.json': {
      setting: { language: 'ja' },
      agent: [{ id: 'g', agents: [{ id: 'theirs', name: 'Theirs' }] }],
    },
  })
  const config: SyncConfig = {
    id: 'alone',
    localPath: library.path,
    remotePath: '',
    strategy: 'pull',
    conflictStrategy: 'remote',
    credentials: { url: relay.url, ...account },
  }
  // The first sync of a folder has no ledger, so the server's settings win under this rule.
  expect(await page.evaluate((config) => SIVU.sync.start(config, 'bench'), config)).toEqual({ success: true })
  await page.getByText('From afar').first().waitFor()
  await page.getByRole('link', { name: 'ホーム' }).waitFor()
  await expect
    .poll(() => stores.evaluate(({ pluginStore }) => pluginStore.getAgent('theirs')?.name))
    .toBe('Theirs')

  // The store saves its whole list of documents. Had it kept the list from before the sync, "From
  // afar" would be missing from the file.
  await stores.evaluate(({ dataStore }) => dataStore.updateFileData({ name: 'Renamed' }, 'geometry'))
  expect(library.list('file.json').map(({ name }) => name)).toEqual(['From afar', 'Renamed'])
})
