// Files whose type or name is false: opening them starts no program and contacts no server.
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, inject, test } from 'vitest'
import { serve } from '../../main/library/testing/fixtures'
import { startApp } from '../app'
import { makeRecording } from '../media/make-recording'
import { fixturePdf, writeLibrary } from '../pdf-library'
import { packProbe } from '../plugins/pack-probe'
import { card, newFolder, openPluginPage } from '../plugins/plugin-page'
import { storesOf } from '../window-stores'

test('a program that is listed as a document is shown in its folder, and not started', async () => {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'data-'))
  const launcher = '[Desktop Entry]\nType=Application\nName=Report\nExec=touch ran\n'
  const programs = ['Report.desktop', 'Setup.exe', 'Letter.doc']
  // The records claim the type .docx, while the names and paths keep the endings of programs.
  const documents = programs.map((name) => ({
    name,
    docx: Buffer.from(launcher),
    record: { fileId: `a/${name}`, path: `/document/${name}/${name}`, ext: '.docx' },
  }))
  writeLibrary(userData, documents)
  // This comes after writeLibrary because writeFileSync creates no folders: the folder of each
  // document must already exist.
  for (const name of programs) writeFileSync(join(userData, 'Sivu.library/document', name, name), launcher)

  const opener = standInOpener()
  const { page } = await startApp({ userData, env: { PATH: opener.path } })
  for (const [index, name] of programs.entries()) {
    await page.getByRole('article').filter({ hasText: name }).first().click()
    // Waiting for each opening before the next click keeps the recorded list in the order of the
    // programs.
    await expect.poll(opener.opened).toHaveLength(index + 1)
  }
  // The folder and the file in it have the same name, so the expected path ends in one Setup.exe,
  // and not in two.
  expect(opener.opened()).toEqual(programs.map((name) => join(userData, 'Sivu.library/document', name)))
})

test('a package with the id of a built-in plugin needs consent, and is marked as not from Sivu', async () => {
  const builtIn = newFolder()
  await packProbe(builtIn)
  const strange = await packProbe(newFolder(), { version: '9.0.0', title: 'Better', titleLangs: {} })
  const [install, cancel] = [0, 1]
  // The dialogs are answered in this order: the first import chooses the package and is cancelled
  // at the consent, the second chooses it again and installs it.
  const { page } = await startApp({ builtinPlugins: builtIn, dialogs: [strange, cancel, strange, install] })
  const version = () => page.evaluate(async () => (await SIVU.plugin.exec('Probe', 'describe')) as unknown)

  await openPluginPage(page)
  await card(page, 'Probe').getByText('v1.0.0').waitFor()
  const importButton = page.getByRole('button', { name: 'Import Plugin' })
  await importButton.click()
  // The button is enabled again when the cancelled import is over. Asking for the version earlier
  // could find 1.0.0 merely because nothing had happened yet.
  await expect.poll(() => importButton.isEnabled()).toBe(true)
  expect(await version()).toMatchObject({ data: { version: '1.0.0' } })

  await importButton.click()
  await card(page, 'Better').getByText('v9.0.0 · Not from Sivu').waitFor()
  expect(await version()).toMatchObject({ data: { version: '9.0.0' } })
})

test('a playlist in place of a film opens no address and no other recording', async () => {
  const requests: (string | undefined)[] = []
  const outside = await serve((request, response) => response.end(String(requests.push(request.url))))
  // This is an HLS playlist with a single segment of one second, whose address is the only thing
  // that differs between the two false films.
  const playlist = (address: string) =>
    Buffer.from(`#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n${address}\n#EXT-X-ENDLIST\n`)
  const { page } = await startApp({
    documents: [
      { name: 'Outside', media: playlist(`${outside}/seen.ts`) },
      { name: 'Inside', media: playlist('../Secret/Secret.mp3') },
      { name: 'Secret', media: makeRecording({ ext: '.mp3', hasPicture: false }), ext: '.mp3' },
    ],
  })
  await page.getByRole('tab', { name: 'Media' }).click()
  await page.getByRole('article').filter({ hasText: 'Outside' }).click()
  await page.getByText("This media format can't be played here").waitFor()
  // This reaches for the same server under another host name, this time from a script in the
  // window. A failure to play is swallowed, because what counts is whether the server has seen a
  // request.
  const elsewhere = `${outside.replace('127.0.0.1', 'localhost')}/heard.mp3`
  await page.evaluate((address) => new Audio(address).play().catch(() => {}), elsewhere)

  const convert = (name: string) =>
    page.evaluate(
      (path) =>
        SIVU.file.mediaToWav({ path, workspaceId: 'bench' }).then(
          () => 'converted',
          () => 'refused',
        ),
      `/media/${name}/${name}.${name === 'Secret' ? 'mp3' : 'mp4'}`,
    )
  // Secret comes first to show that its recording can be converted when it is named directly.
  // Inside points to that same file through ../Secret/Secret.mp3, so its refusal is due to the
  // playlist and not to the recording.
  expect([await convert('Secret'), await convert('Inside'), await convert('Outside')]).toEqual([
    'converted',
    'refused',
    'refused',
  ])
  expect(requests).toEqual([])
})

test('links in a library lead no cleaning, deletion or saving to files outside', async () => {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'data-'))
  const library = join(userData, 'Sivu.library')
  writeLibrary(userData, [{ name: 'Letters', text: 'mine' }, fixturePdf('paper')])
  const outside = join(userData, 'Documents')
  // The real folder of text documents moves out of the library, which also frees the name md for a
  // link to it.
  renameSync(join(library, 'md'), outside)
  writeFileSync(join(outside, 'Letters/will.txt'), 'mine')
  const lastWeek = Date.now() / 1000 - 7 * 24 * 60 * 60
  // The time is in seconds, hence the division by 1000 above. It is set after will.txt is written,
  // since creating a file in a folder renews the folder's modification time.
  utimesSync(join(outside, 'Letters'), lastWeek, lastWeek)
  for (const name of ['md', 'temporary-folder', 'note', 'wiki-data'])
    symlinkSync(outside, join(library, name))

  const app = await startApp({ userData })
  const { page } = app
  await page.getByRole('article').filter({ hasText: 'paper' }).waitFor()
  const outcomes = await page.evaluate(async () => {
    const document = { fileId: 'Letters', path: '/md/Letters/Letters.md', workspaceId: 'bench' }
    const documents = await SIVU.file.getData()
    // The record of the document is taken off the list first, so that the deletion below meets a
    // document that is no longer listed.
    await SIVU.file.updateData(documents.filter(({ fileId }) => fileId !== document.fileId))
    // A refusal must not hide the outcome of the other requests, and allSettled keeps their order,
    // on which the expected list relies.
    const requests = await Promise.allSettled([
      SIVU.file.updateTxt(document.path, 'theirs'),
      SIVU.file.saveWikiDataItem({ wikiId: 'theirs' }),
      SIVU.file.updateNoteData([], { noteId: 'Letters' }),
    ])
    const isDeleted = await SIVU.file.saveTrash([], [document])
    return [...requests.map(({ status }) => status), isDeleted]
  })
  // Saving the text and the wiki item is refused, saving the notes succeeds, and the deletion
  // reports false. That the notes were saved says nothing about the files outside, so these are
  // compared after the app has stopped.
  expect(outcomes).toEqual(['rejected', 'rejected', 'fulfilled', false])
  await app.stop() // The pictures of a deleted note are removed now at the latest.
  expect(app.output).toContain('Refused to delete')
  // A wiki item or picture saved through one of the links would appear here beside Letters.
  expect(readdirSync(outside)).toEqual(['Letters'])
  for (const name of ['Letters.md', 'will.txt'])
    expect(readFileSync(join(outside, 'Letters', name), 'utf8')).toBe('mine')
})

test('a library that itself lies behind a link imports, saves and deletes documents', async () => {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'data-'))
  const [library, drive] = [join(userData, 'Sivu.library'), join(userData, 'drive')]
  const letter = join(userData, 'Letter.md')
  writeFileSync(letter, '# Letter')
  writeLibrary(userData, [fixturePdf('paper')])
  mkdirSync(drive)
  renameSync(library, join(drive, 'Books'))
  // The library keeps its usual path, but that path is now a link to a folder with another name
  // elsewhere.
  symlinkSync(join(drive, 'Books'), library)

  const { page } = await startApp({ userData, dialogs: [[letter]] })
  await page.getByRole('button', { name: 'Import Document' }).click()
  await page.getByRole('heading', { name: 'Letter', level: 1 }).waitFor()
  const stores = await storesOf(page)
  const isDeleted = await stores.evaluate(async ({ dataStore }) => {
    const paper = dataStore.getFileData('paper')
    if (!paper) throw new Error('The library has no paper')
    await SIVU.file.updateAnnotations([], paper.path, 'bench')
    // The window saves its lists while it shows the letter, and would list the paper again if it didn't know.
    const { fileId: id, name, classify } = paper
    // Removal for good works on the trash, so the paper has to go there first.
    await dataStore.deleteFile([{ id, name, classify, cTime: 0, workspaceId: '', originalData: paper }])
    return dataStore.removeCompletelyFile([...dataStore.trashData])
  })
  expect(isDeleted).toBe(true)
  // The folders are read at their real place: the imported letter has arrived in one, and the
  // paper has left nothing in the other.
  expect(readdirSync(join(drive, 'Books/md'))).toHaveLength(1)
  expect(readdirSync(join(drive, 'Books/pdf'))).toEqual([])
})

/** Stands in for the program with which the system opens files, and records its arguments. */
function standInOpener() {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-opener-'))
  const list = join(folder, 'opened')
  // The list exists from the start, so that it can be read before anything has been opened.
  writeFileSync(list, '')
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${list}'\n`)
  // writeFileSync creates files that cannot be executed, and the search through PATH would pass
  // over such a file.
  chmodSync(join(folder, 'xdg-open'), 0o755)
  // The folder comes before the real PATH, so this xdg-open is found first while all other
  // programs, such as those the script needs, are still found.
  return {
    path: `${folder}${delimiter}${process.env.PATH}`,
    // Each call adds a line, and the filter drops the empty text after the last line break, so an
    // unused list gives an empty array.
    opened: () => readFileSync(list, 'utf8').split('\n').filter(Boolean),
  }
}
