import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { LibraryFileRecord, NoteData, Tag } from '../../../bridge/records'
import { resolveUserDataPath } from '../../host'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'

const place = temporaryLibrary()

const record = (fileId: string) => ({ fileId, path: `/pdf/${fileId}/${fileId}.pdf` }) as LibraryFileRecord
const tag = (uuid: string) => ({ uuid }) as Tag

test('a library without lists answers empty ones; the list that came last is stored', async () => {
  expect(await ask('file.getData')).toEqual([])
  expect(await ask('file.getNoteData')).toEqual([])
  const saves = ['a', 'b', 'c'].map((id) => ask('file.updateData', [record(id)]))
  await Promise.all(saves)
  expect(await ask('file.getData')).toEqual([record('c')])
})

test('a document is found by its id, also by a number', async () => {
  await ask('file.updateData', [record('7'), { ...record('b'), path: '' }, { ...record('c'), path: '/../c' }])
  expect(await ask('file.getPdfFile', 7)).toEqual({
    ...{ file: record('7'), workspaceFilePath: join(place.library, 'pdf/7/7.pdf') },
  })
  for (const id of ['b', 'c', 'd', '']) expect(await ask('file.getPdfFile', id)).toBeNull()
})

test.each([
  ['mindMapData.json', 'file.getMindMapData', false],
  ['summaryData.json', 'file.getSummaryData', false],
  ['tags.json', 'file.getTags', false],
  ['trash/trash.json', 'file.getTrash', true],
] as const)('the list of an older version moves into the library: %s', async (name, request, stays) => {
  const old = resolveUserDataPath(`SivuData/${name}`)
  mkdirSync(dirname(old), { recursive: true })
  writeFileSync(old, '[["old",1]]')
  expect(await ask(request)).toEqual([['old', 1]])
  expect(existsSync(old)).toBe(stays)
  writeFileSync(old, '[["older",1]]')
  expect(await ask(request)).toEqual([['old', 1]])
})

test('the first tags that are saved take the place of the old ones', async () => {
  const old = resolveUserDataPath('SivuData/tags.json')
  writeFileSync(old, '[]')
  await ask('file.saveTags', [tag('a')])
  expect(existsSync(old)).toBe(false)
  writeFileSync(old, '[]')
  await ask('file.saveTags', [tag('b')])
  expect(existsSync(old)).toBe(true)
  expect(await ask('file.getTags')).toEqual([tag('b')])
})

test('on an unplugged drive nothing is read or written, until loading the documents chooses another library', async () => {
  const [away, here] = [join(place.root, 'Away.library'), join(place.root, 'Here.library')]
  writeWorkspaces({ away, here })
  writeFileSync(join(here, 'tags.json'), '[{"uuid":"here"}]')
  rmSync(away, { recursive: true })
  expect(await ask('file.getTags')).toEqual([])
  await expect(ask('file.saveTags', [tag('a')])).rejects.toThrow('ENOENT')
  expect(existsSync(away)).toBe(false)
  // The window asks for all of its lists at once.
  const [, tags] = await Promise.all([ask('file.getData'), ask('file.getTags')])
  expect(tags).toEqual([tag('here')])
})

test('emptying the trash spares a document that was restored, and tells of one that it could not remove', async () => {
  for (const id of ['a', 'b']) {
    mkdirSync(join(place.library, 'pdf', id), { recursive: true })
    writeFileSync(join(place.library, record(id).path), 'text')
  }
  const restored = ask('file.updateData', [record('a')])
  expect(await ask('file.saveTrash', [], [record('a'), record('b')])).toBe(true)
  await restored
  expect(readdirSync(join(place.library, 'pdf'))).toEqual(['a'])
  expect(await ask('file.saveTrash', [], [{ path: '/../sources' }])).toBe(false)
  expect(existsSync(place.sources)).toBe(true)
})

test('pictures of a note lie with the library, and leave it with the note', async () => {
  const picture = join(place.sources, 'a.png')
  writeFileSync(picture, 'first')
  const saved = await ask('file.saveNoteImg', picture, 'n')
  expect(saved).toEqual({ url: join(place.library, 'note/n/a.png'), absolutePath: '/note/n/a.png' })
  writeFileSync(picture, 'second')
  await ask('file.saveNoteImg', picture, 'n')
  expect(readFileSync(saved.url, 'utf8')).toBe('first')
  expect(await ask('file.deleteNoteImg', '/note/n/a.png')).toBe(true)
  expect(await ask('file.deleteNoteImg', '/note/n/a.png')).toBe(false)
  await ask('file.saveNoteImg', picture, 'other')
  await ask('file.updateNoteData', [{ noteId: 'other' } as NoteData], { noteId: 'n' })
  expect(readdirSync(join(place.library, 'note'))).toEqual(['other'])
})

test('each learning wiki is a file; a damaged one hides no other', async () => {
  await ask('file.saveWikiDataItem', { wikiId: ' ' })
  expect(existsSync(join(place.library, 'wiki-data'))).toBe(false)
  for (const wikiId of ['a', 'b', 'c']) await ask('file.saveWikiDataItem', { wikiId, pages: [] })
  writeFileSync(join(place.library, 'wiki-data/b.json'), '{')
  await ask('file.deleteWikiDataItem', 'c')
  expect(await ask('file.getWikiData')).toEqual([{ wikiId: 'a', pages: [] }])
  expect(readFileSync(join(place.library, 'wiki-data/a.json'), 'utf8')).toContain('\n  "wikiId"')
})
