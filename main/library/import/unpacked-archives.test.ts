/*
 * Unpacks small archives made on the spot and checks which entries unZipFolder offers, what it
 * reports as left out and what remains on disk. Archives lie in the fixture's sources folder,
 * while their contents go to a temporary folder inside the library. Several tests therefore
 * inspect the disk as well as the returned entries, because a correct list alone wouldn't show a
 * stray or leftover file.
 */
import { existsSync, mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { bookFiles, LINK_MODE, makeZip, renameZipEntries, temporaryLibrary } from '../testing/fixtures'
import { unZipFolder } from './unpacked-archives'

const place = temporaryLibrary()

test('an archive offers what can be imported, and not what another one held', async () => {
  const [first, second] = [join(place.sources, '1.zip'), join(place.sources, '2.ZIP')]
  // Puts the files of an unpacked book under "Book/". That folder is offered as one entry, while
  // an ordinary folder isn't.
  const book = Object.entries(bookFiles()).map(([name, content]) => [`Book/${name}`, content])
  await makeZip(first, { 'Paper.PDF': 'x', 'run.exe': 'x', 'folder/a.pdf': 'x', ...Object.fromEntries(book) })
  await makeZip(second, { '目录.md': 'x' })
  const report = vi.fn()
  const entries = await unZipFolder(first, '', report)
  // One call per archive, with its file name and the top-level names that were left out. "folder"
  // is listed although it holds a PDF.
  expect(report.mock.calls).toEqual([['1.zip', ['folder', 'run.exe']]])
  expect(entries.map(({ name, extension }) => [name, extension]).sort()).toEqual([
    ['Book', ''],
    ['Paper.PDF', 'pdf'],
  ])
  expect(entries.every(({ path }) => existsSync(path))).toBe(true)
  // The match also compares the array's length, so an entry from the first archive would fail it.
  // The upper-case ".ZIP" must count as an archive too.
  expect(await unZipFolder(second)).toMatchObject([{ name: '目录.md' }])
})

test('an archive of one folder offers what lies in it', async () => {
  const archive = join(place.sources, 'a.zip')
  // The __MACOSX folder must not count as a second one, or "Papers" would no longer be the only
  // folder. The nested "more" isn't offered.
  await makeZip(archive, { 'Papers/a.md': 'x', 'Papers/more/b.md': 'x', '__MACOSX/Papers/._a.md': 'x' })
  expect((await unZipFolder(archive)).map(({ name }) => name)).toEqual(['a.md'])
})

test('any other file offers itself', async () => {
  // Nothing creates this path here, so the result has to come from the name alone.
  expect(await unZipFolder('/x/Paper.PDF')).toEqual([
    { name: 'Paper.PDF', extension: 'pdf', path: '/x/Paper.PDF' },
  ])
})

test('what an archive held is gone a day later, unless a chat is about it', async () => {
  const archive = join(place.sources, 'a.zip')
  await makeZip(archive, { 'a.md': 'x' })
  const unpack = async () => (await unZipFolder(archive))[0]?.path ?? ''
  // Each call unpacks into a folder of its own, which lets the three copies age separately.
  const [old, attached, fresh] = [await unpack(), await unpack(), await unpack()]
  const chats = [{ chatMessages: [{ contextFiles: [{ path: attached }] }] }]
  mkdirSync(join(place.library, 'pdf/a'), { recursive: true })
  writeFileSync(join(place.library, 'pdf/a/conversations.json'), JSON.stringify(chats))
  // utimesSync takes seconds, hence the division. 25 hours is just past the limit of a day.
  const yesterday = Date.now() / 1000 - 25 * 60 * 60
  for (const path of [old, attached]) utimesSync(dirname(path), yesterday, yesterday)
  // Unpacking anything also clears out old folders, and has done so by the time it returns.
  await unpack()
  expect([old, attached, fresh].map(existsSync)).toEqual([false, true, true])
})

test('no entry is written outside, and no link is offered', async () => {
  const archive = join(place.sources, 'a.zip')
  writeFileSync(join(place.sources, 'secret.md'), 'secret')
  await makeZip(archive, {
    'good.md': 'x',
    'abcdefghijklm.md': 'x',
    'link.md': { content: join(place.sources, 'secret.md'), mode: LINK_MODE },
    hole: { content: place.sources, mode: LINK_MODE },
  })
  // Both names are 16 characters long, so the sizes and offsets stored in the archive remain right
  // after the swap.
  renameZipEntries(archive, { 'abcdefghijklm.md': '../../../../a.md' })
  const before = readdirSync(place.root)
  const entries = await unZipFolder(archive)
  expect(entries.map(({ name }) => name)).not.toContain('link.md')
  expect(readdirSync(place.root)).toEqual(before)
  expect(readdirSync(place.sources).sort()).toEqual(['a.zip', 'secret.md'])
})

test('an archive that cannot be read leaves nothing', async () => {
  writeFileSync(join(place.sources, 'a.zip'), 'no zip')
  await expect(unZipFolder(join(place.sources, 'a.zip'))).rejects.toThrow(
    /^The archive is damaged, or locked with a password$/,
  )
  // The folder begun for this archive is gone, but the one that holds all of them stays.
  expect(readdirSync(join(place.library, 'temporary-folder'))).toEqual([])
  // The same damaged archive now gives a different message, so the folder is checked before the
  // archive is read.
  await expect(unZipFolder(join(place.sources, 'a.zip'), '../..')).rejects.toThrow(
    'no folder inside the library',
  )
})
