/*
 * The tests send requests as a window would and then look both at the answers and at the files in
 * a temporary library. They cover the order of saves, lists taken over from an older place, a
 * library folder that is gone, and the files that must leave or stay when the trash is emptied or
 * a note is deleted. Several start a request without waiting for it, or run the shutdown work
 * early, because the outcome depends on that timing.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { CodedError } from '../../../base/errors/coded-error'
import type { LibraryFileRecord, NoteData, Tag } from '../../../bridge/records'
import type { RequestName } from '../../../bridge/requests'
import { resolveUserDataPath } from '../../host'
import { runShutdownWork } from '../../host/lifecycle/shutdown'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'

const place = temporaryLibrary()

/**
 * Only a record, with no file behind it: "a" gives the path /pdf/a/a.pdf. Tests that need the
 * document write it themselves.
 */
const record = (fileId: string) =>
  ({ fileId, name: fileId, classify: 'pdf', path: `/pdf/${fileId}/${fileId}.pdf` }) as LibraryFileRecord
const tag = (uuid: string) => ({ uuid, text: uuid }) as Tag

test('a library without lists answers empty ones; the list that came last is stored', async () => {
  expect(await ask('file.getData')).toEqual([])
  expect(await ask('file.getNoteData')).toEqual([])
  // All three saves are under way at once. Each sends a whole list, so only c may be left, not a
  // mixture.
  const saves = ['a', 'b', 'c'].map((id) => ask('file.updateData', [record(id)]))
  await Promise.all(saves)
  expect(await ask('file.getData')).toEqual([record('c')])
})

test('a document is found by its id, also by a number', async () => {
  // The id is stored as text and asked for as a number; both are compared as text. An empty path
  // and one that leads out of the library give no place on the disk, so b and c answer null like
  // the unknown ids.
  await ask('file.updateData', [record('7'), { ...record('b'), path: '' }, { ...record('c'), path: '/../c' }])
  expect(await ask('file.getPdfFile', 7)).toEqual({
    file: record('7'),
    workspaceFilePath: join(place.library, 'pdf/7/7.pdf'),
  })
  for (const id of ['b', 'c', 'd', '']) expect(await ask('file.getPdfFile', id)).toBeNull()
})

// The third column tells whether the old file is still there after it was taken over.
test.each([
  ['mindMapData.json', 'file.getMindMapData', false, ['old', 1]],
  ['summaryData.json', 'file.getSummaryData', false, ['old', 1]],
  ['tags.json', 'file.getTags', false, tag('old')],
  [
    'trash/trash.json',
    'file.getTrash',
    true,
    { id: 'a', name: 'a', classify: 'pdf', originalData: record('a') },
  ],
] as const)(
  'the list of an older version moves into the library: %s',
  async (name, request, stays, entry) => {
    const old = resolveUserDataPath(`SivuData/${name}`)
    mkdirSync(dirname(old), { recursive: true })
    writeFileSync(old, JSON.stringify([entry]))
    expect(await ask(request)).toEqual([entry])
    expect(existsSync(old)).toBe(stays)
    // The library has its own list by now, so whatever turns up in the old place must no longer be
    // read.
    writeFileSync(old, '[["older",1]]')
    expect(await ask(request)).toEqual([entry])
  },
)

test('the first tags that are saved take the place of the old ones', async () => {
  const old = resolveUserDataPath('SivuData/tags.json')
  writeFileSync(old, '[]')
  await ask('file.saveTags', [tag('a')])
  expect(existsSync(old)).toBe(false)
  // The old list is back, but the library already has tags.json. The second save is therefore not
  // the first one and must leave the old file alone.
  writeFileSync(old, '[]')
  await ask('file.saveTags', [tag('b')])
  expect(existsSync(old)).toBe(true)
  expect(await ask('file.getTags')).toEqual([tag('b')])
})

test.each<[RequestName, ...unknown[]]>([
  ['file.getData'],
  ['file.getNoteData'],
  ['file.getTrash'],
  ['file.getTags'],
  ['file.getWikiData'],
  ['workspace.getFolderData'],
  ['conversation.getGlobalConversations'],
  ['conversation.getFileConversations', '/pdf/a/a.pdf'],
  ['file.readFileData', '/pdf/a/a.pdf', 'annotations'],
  ['file.readFileData', '', 'batchTasks'],
  ['file.readFile', 'questions.json'],
  ['file.updateData', []],
  ['file.updateNoteData', []],
  ['file.saveTags', []],
  ['workspace.saveFolder'],
  ['file.deleteWikiDataItem', 'algebra'],
  ['file.updateAnnotations', [], '/pdf/a/a.pdf'],
  ['file.addTranslates', [], { path: '/pdf/a/a.pdf' }],
  ['file.saveFileData', '/pdf/a/a.pdf', { fileName: 'content', contents: null }],
])('a missing library is neither an empty one nor replaced by the next: %s', async (request, ...args) => {
  // Both libraries are in the workspace list, but the folder of the first is deleted. Requests
  // must fail with its path, without creating it again or writing into the second.
  const [away, here] = [join(place.root, 'Away.library'), join(place.root, 'Here.library')]
  writeWorkspaces({ away, here })
  rmSync(away, { recursive: true })
  await expect(ask(request, ...(args as never))).rejects.toThrow(
    new CodedError('libraryMissing', { path: away }),
  )
  expect([existsSync(away), readdirSync(here)]).toEqual([false, []])
})

test('emptying the trash spares a document that was restored, and tells of one that it could not remove', async () => {
  for (const id of ['a', 'b']) {
    mkdirSync(join(place.library, 'pdf', id), { recursive: true })
    writeFileSync(join(place.library, record(id).path), 'text')
  }
  // Not awaited, so that the trash is emptied while the save that lists a again is still under
  // way. Only b may lose its folder.
  const restored = ask('file.updateData', [record('a')])
  expect(await ask('file.saveTrash', [], [record('a'), record('b')])).toBe(true)
  await restored
  expect(readdirSync(join(place.library, 'pdf'))).toEqual(['a'])
  // This path leads out of the library to the sources folder, which must survive.
  expect(await ask('file.saveTrash', [], [{ path: '/../sources' }])).toBe(false)
  expect(existsSync(place.sources)).toBe(true)
})

test('pictures of a note lie with the library, and leave it with the note, unless another one shows them', async () => {
  const picture = join(place.sources, 'a.png')
  writeFileSync(picture, 'first')
  const saved = await ask('file.saveNoteImg', picture, 'n')
  expect(saved).toEqual({ url: join(place.library, 'note/n/a.png'), absolutePath: '/note/n/a.png' })
  writeFileSync(picture, 'second')
  // The note already has a picture of this name, so the first one is kept.
  await ask('file.saveNoteImg', picture, 'n')
  expect(readFileSync(saved.url, 'utf8')).toBe('first')
  expect(await ask('file.deleteNoteImg', '/note/n/a.png')).toBe(true)
  // The picture is already gone, which is answered with false and is no error.
  expect(await ask('file.deleteNoteImg', '/note/n/a.png')).toBe(false)
  await ask('file.saveNoteImg', picture, 'other')
  // The second argument names the deleted note. Its folder is only removed after a delay, or at
  // shutdown, which the next line brings forward.
  await ask('file.updateNoteData', [{ noteId: 'other' } as NoteData], { noteId: 'n' })
  await runShutdownWork() // It does what else happens after a while.
  expect(readdirSync(join(place.library, 'note'))).toEqual(['other'])
  // The copied note still points into the folder of the deleted note "other", which must therefore
  // stay. JSON doubles the backslashes of the second form, and the check turns each pair into a
  // slash, so both are found as /note/other/.
  for (const absolutePath of ['/note/other/a.png', '\\note\\other\\a.png']) {
    const copy = { noteId: 'copy', content: { content: [{ attrs: { absolutePath } }] } }
    await ask('file.updateNoteData', [copy as NoteData], { noteId: 'other' })
    await runShutdownWork()
    expect(readdirSync(join(place.library, 'note/other'))).toEqual(['a.png'])
  }
})

test('each learning wiki is a file; a damaged one hides no other', async () => {
  // A blank id stores nothing, and not even the folder is made.
  await ask('file.saveWikiDataItem', { wikiId: ' ' })
  expect(existsSync(join(place.library, 'wiki-data'))).toBe(false)
  for (const wikiId of ['a', 'b', 'c']) await ask('file.saveWikiDataItem', { wikiId, pages: [] })
  writeFileSync(join(place.library, 'wiki-data/b.json'), '{')
  await ask('file.deleteWikiDataItem', 'c')
  expect(await ask('file.getWikiData')).toEqual([{ wikiId: 'a', pages: [] }])
  // The file is indented by two spaces.
  expect(readFileSync(join(place.library, 'wiki-data/a.json'), 'utf8')).toContain('\n  "wikiId"')
})
