/*
 * Plays two computers that share one library. `ask` sends requests to the host as a window does,
 * while files written straight into the library folder stand for the other computer. The usual
 * order is a read, a foreign write and then a save: the read gives the host the version that the
 * window knows, without which it could not tell a record added elsewhere from one deleted here.
 * The results are checked in the stored JSON, in the versions kept under REPLACED_FOLDER and in
 * the calls of onSharedChange.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { CodedError } from '../../../base/errors/coded-error'
import type { FolderRecord, LibraryFileRecord, NoteData, TrashEntry } from '../../../bridge/records'
import { replaceFile } from '../../host'
import { runShutdownWork } from '../../host/lifecycle/shutdown'
import { REPLACED_FOLDER } from '../disk/replaced-files'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { findSharedChanges, onSharedChange, readShared } from './shared-files'

const place = temporaryLibrary()

const pdf = (fileId: string, fields: Partial<LibraryFileRecord> = {}) =>
  ({
    fileId,
    name: fileId,
    classify: 'pdf',
    path: `/pdf/${fileId}/${fileId}.pdf`,
    ...fields,
  }) as LibraryFileRecord
const note = (noteId: string, title: string, updateTime: number) =>
  ({ noteId, title, createTime: 1, updateTime }) as NoteData

const stored = (name: string) => JSON.parse(readFileSync(join(place.library, name), 'utf8'))

/** Stores a list as another host or a program that synchronises folders does: the new file replaces the old one. */
function storeElsewhere(name: string, list: unknown[], time = new Date()) {
  // The file is prepared outside the library, so that no half-written list and no extra file ever
  // shows up there. Several tests compare the folder's exact content.
  const beside = join(place.sources, name)
  writeFileSync(beside, JSON.stringify(list))
  utimesSync(beside, time, time)
  renameSync(beside, join(place.library, name))
}

/**
 * Returns an array that grows with each report, so it must be called before the step whose reports
 * matter. The listener is removed when the test ends.
 */
function watchChanges() {
  const changes: string[] = []
  onTestFinished(onSharedChange((library) => changes.push(library)))
  return changes
}

test('a read that ends after a later one undoes nothing that others have stored', async () => {
  storeElsewhere('noteData.json', [note('first', 'First', 1)])
  let endRead = () => {}
  const isEnding = new Promise<void>((resolve) => {
    endRead = resolve
  })
  const shared = { library: place.library, path: 'noteData.json' }
  // This read begins first but looks at the file only after endRead, when "there" is already in
  // it. If its late result became the version that the window knows, the last save, which lacks
  // "there", would count as a deletion of that note.
  const slowRead = readShared(shared, () => isEnding.then(() => stored('noteData.json')))
  const list = (await ask('file.getNoteData')) as NoteData[]
  await ask('file.updateNoteData', list)
  storeElsewhere('noteData.json', [...list, note('there', 'There', 2)])
  endRead()
  await slowRead
  await ask('file.updateNoteData', [...list, note('here', 'Here', 3)])
  expect(stored('noteData.json').map(({ noteId }: NoteData) => noteId)).toEqual(['first', 'there', 'here'])
})

test('what two computers add, change and delete in one list is all kept, and deleted records stay deleted', async () => {
  const changes = watchChanges()
  // The names tell what happens to each record: "here" and "there" are deleted on that side,
  // "read-there" is deleted here and only opened there, "both" is changed on both sides, and
  // "same" is left alone.
  const names = ['here', 'there', 'read-there', 'both', 'same']
  storeElsewhere(
    'file.json',
    names.map((id) => pdf(id)),
  )
  const list = await ask('file.getData')
  storeElsewhere(
    'file.json',
    [
      pdf('new-there'),
      pdf('here'),
      pdf('read-there', { readTime: 5 }),
      pdf('both', { name: 'There', folderId: 'f', tags: ['there'] }),
      pdf('same'),
    ],
    new Date(1000), // Synchronised files keep the time of the computer that wrote them.
  )
  // The window saves from its old list. It still contains "there", unchanged, which must not bring
  // that record back.
  const isKept = ({ fileId }: LibraryFileRecord) => !['here', 'read-there'].includes(fileId)
  const own = list.filter(isKept).map((file) => (file.fileId === 'both' ? { ...file, tags: ['t'] } : file))
  await ask('file.updateData', [pdf('new-here'), ...own])
  // "read-there" is gone because a new readTime alone does not outweigh a deletion. "both" takes
  // name and folder from the other side, which alone has changed them, and the tags of both.
  expect(stored('file.json')).toEqual([
    ...[pdf('new-there'), pdf('new-here')],
    pdf('both', { name: 'There', folderId: 'f', tags: ['t', 'there'] }),
    pdf('same'),
  ])
  expect(changes).toEqual([place.library])
  // No folder of replaced files has appeared: tags are united, so neither version of "both" has
  // lost anything.
  expect(readdirSync(place.library)).toEqual(['file.json'])
})

test('a document that was deleted elsewhere stays deleted when it is changed here, unless it is restored or added again', async () => {
  const entry = { id: 'restored', classify: 'pdf', originalData: pdf('restored') } as TrashEntry
  const listed = [pdf('deleted'), pdf('moved')]
  storeElsewhere('file.json', listed)
  storeElsewhere('trash.json', [entry])
  await ask('file.getLibraryIndex')
  storeElsewhere('file.json', [])
  storeElsewhere('trash.json', [{ ...entry, id: 'moved', originalData: pdf('moved') }])
  const tagged = listed.map((file) => ({ ...file, tags: ['t'] }))
  // Both documents have new tags here but are missing from the list on the disk. The deletion
  // wins, and the tagged versions are kept aside instead of being lost.
  await ask('file.updateData', tagged)
  expect(stored('file.json')).toEqual([])
  expect(keptAside()).toEqual([tagged])

  // "restored" is new to the window's list of files and so counts as added. The other two are
  // still known from the first read, so their absence on the disk still counts as a deletion. The
  // trash entry "moved" is unknown to the window, and its empty trash does not remove it.
  await ask('file.saveLibraryIndex', { files: [pdf('restored'), ...tagged], trash: [] })
  expect(stored('file.json')).toEqual([pdf('restored')])
  expect(stored('trash.json')).toMatchObject([{ id: 'moved' }])
  // After this read the window's known list no longer contains "deleted". Sending it again is now
  // an addition, not a change of a deleted record.
  await ask('file.getLibraryIndex')
  await ask('file.updateData', [pdf('deleted'), pdf('restored')])
  expect(stored('file.json')).toEqual([pdf('deleted'), pdf('restored')])
})

test('a folder that two computers move to the trash at once keeps the documents that either has put into it', async () => {
  // The last name also serves as workspaceId, so the two versions of "old" differ too, with
  // "there" on one side and "here" on the other.
  const entry = (...names: string[]) => ({
    id: 'f',
    classify: 'folders',
    folders: [{ folderId: 'f' }],
    files: names.map((name) => pdf(name, { folderId: 'f', workspaceId: names.at(-1) })),
  })
  // Nothing is stored yet, so the entry "f" later counts as added on both sides, with no common
  // earlier version.
  await ask('file.getLibraryIndex')
  storeElsewhere('trash.json', [entry('old', 'there')])
  await ask('file.saveLibraryIndex', { files: [], trash: [entry('old', 'here') as unknown as TrashEntry] })
  expect(stored('trash.json')).toMatchObject([
    { files: ['old', 'there', 'here'].map((fileId) => ({ fileId })) },
  ])
  // The differing versions of "old" are settled without keeping one aside.
  expect(readdirSync(place.library).sort()).toEqual(['file.json', 'trash.json'])
})

test('a document that two computers restore at once keeps the tags that either has given it since', async () => {
  await ask('file.getLibraryIndex')
  storeElsewhere('file.json', [pdf('a', { tags: ['there'] })])
  await ask('file.saveLibraryIndex', { files: [pdf('a', { tags: ['here'] })], trash: [] })
  // Without an earlier version, a tag missing on one side cannot be taken for a removed one, so
  // the tags of both are united.
  expect(stored('file.json')).toEqual([pdf('a', { tags: ['here', 'there'] })])
})

test('until the window has read the merged list, each save is merged with it', async () => {
  storeElsewhere('file.json', [pdf('a')])
  await ask('file.getData')
  storeElsewhere('file.json', [pdf('a'), pdf('there')])
  await ask('file.updateData', [pdf('a'), pdf('here')])
  // The window knows "here", which it has just saved, so leaving it out deletes it. It has not yet
  // been given "there", so the same omission must not delete that one.
  await ask('file.updateData', [pdf('a')])
  expect(stored('file.json')).toEqual([pdf('a'), pdf('there')])
  // This read hands "there" to the window. The save after it is the same as the one before, but
  // now it is a deletion.
  await ask('file.getData')
  await ask('file.updateData', [pdf('a')])
  expect(stored('file.json')).toEqual([pdf('a')])
})

test('of a note that was written on both sides the newer one stays, and the other is kept aside', async () => {
  storeElsewhere('noteData.json', [note('n', 'Old', 1)])
  await ask('file.getNoteData')
  storeElsewhere('noteData.json', [note('n', 'There', 3)])
  await ask('file.updateNoteData', [note('n', 'Here', 2)])
  expect(stored('noteData.json')).toEqual([note('n', 'There', 3)])
  // Replaced versions lie in a subfolder under the name of their list. The file holds only the
  // note that lost, here the one with updateTime 2 against 3.
  const [time = ''] = readdirSync(join(place.library, REPLACED_FOLDER))
  expect(stored(join(REPLACED_FOLDER, time, 'noteData.json'))).toEqual([note('n', 'Here', 2)])
})

const textOf = (...paragraphs: string[]) => ({
  type: 'doc',
  content: paragraphs.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] })),
})

test('what two people write in different paragraphs of one note stays, and both windows get a newer version', async () => {
  const changes = watchChanges()
  const written = (time: number, ...paragraphs: string[]) => ({
    ...note('n', paragraphs[0] ?? '', time),
    content: textOf(...paragraphs),
  })
  storeElsewhere('noteData.json', [written(1, 'Title', 'a', 'b')])
  await ask('file.getNoteData')
  storeElsewhere('noteData.json', [{ ...written(3, 'Title', 'a', 'there'), quotes: [{ id: 'there' }] }])
  await ask('file.updateNoteData', [{ ...written(2, 'New title', 'here', 'b'), quotes: [{ id: 'here' }] }])
  // The other side changed only the last paragraph and this one only the first two, so all changes
  // fit together. The updateTime becomes 4, one more than the later of 2 and 3, which makes the
  // merged note newer than what either window has.
  expect(stored('noteData.json')).toEqual([
    { ...written(4, 'New title', 'here', 'there'), quotes: [{ id: 'here' }, { id: 'there' }] },
  ])
  // The merged note differs from what the window has sent, so it has to be told to read again.
  expect(changes).toEqual([place.library])
  expect(readdirSync(place.library)).toEqual(['noteData.json'])
})

test.each([
  ['before', true],
  ['after', false],
])('a note that somebody else changes just %s its deletion stays with its pictures', async (_, isBefore) => {
  const content = {
    type: 'doc',
    content: [{ type: 'imageUpload', attrs: { absolutePath: '/note/n/a.png' } }],
  }
  mkdirSync(join(place.library, 'note/n'), { recursive: true })
  writeFileSync(join(place.library, 'note/n/a.png'), '')
  storeElsewhere('noteData.json', [{ ...note('n', 'Old', 1), content }])
  await ask('file.getNoteData')
  // In the case "after", the deletion is already stored when the other computer writes its version
  // over it. In the case "before", the window deletes a note whose change it has not seen, and the
  // merge keeps the changed note.
  if (!isBefore) await ask('file.updateNoteData', [], { noteId: 'n' })
  storeElsewhere('noteData.json', [{ ...note('n', 'There', 2), content }])
  if (isBefore) await ask('file.updateNoteData', [], { noteId: 'n' })
  // The pictures must outlive this work as well, because the note that refers to them is back in
  // the list by then.
  await runShutdownWork() // It does what else happens after a while.
  expect(stored('noteData.json')).toHaveLength(1)
  expect(readdirSync(join(place.library, 'note/n'))).toEqual(['a.png'])
})

/**
 * Returns the parsed content of all JSON files that were kept aside, at any depth. It throws if
 * nothing was, as the folder is then missing. Tests further up can use it because they run only
 * after the whole module has been loaded.
 */
const keptAside = () =>
  readdirSync(join(place.library, REPLACED_FOLDER), { recursive: true, encoding: 'utf8' })
    .filter((path) => path.endsWith('.json'))
    .map((path) => stored(join(REPLACED_FOLDER, path)))

const TEXT = 'md/a/content.json'
const MARKS = 'pdf/a/annotations.json'

test('a text that somebody else has written meanwhile is kept aside, even if it was read for another purpose', async () => {
  const text = (words: string) => ({ type: 'doc', text: words })
  const save = (words: string, base?: unknown) =>
    ask('file.saveFileData', '/md/a/a.md', { fileName: 'content', contents: text(words), base })
  mkdirSync(join(place.library, 'md/a'), { recursive: true })
  await save('Old')
  // The last argument marks a read whose content the window goes on to edit. The later read
  // without it returns "There" for another purpose, and must not make it the version that the next
  // save is based on.
  await ask('file.readFileData', '/md/a/a.md', 'content', undefined, true)
  writeFileSync(join(place.library, TEXT), JSON.stringify(text('There')))
  await ask('file.readFileData', '/md/a/a.md', 'content')
  await save('Here')
  expect(stored(TEXT)).toEqual(text('Here'))
  expect(keptAside()).toEqual([[text('There')]])

  writeFileSync(join(place.library, TEXT), JSON.stringify(text('There again')))
  await ask('file.readFileData', '/md/a/a.md', 'content', undefined, true)
  // `base` names the version that the typing started from. The last read has returned "There
  // again", but this text does not descend from it, so that version must be kept aside rather than
  // silently overwritten.
  await save('Typed before that', text('Here'))
  await save('Typed after that')
  expect(stored(TEXT)).toEqual(text('Typed after that'))
  // The last save follows the window's own text and replaces nothing foreign, so no third version
  // is kept.
  expect(keptAside()).toEqual([[text('There')], [text('There again')]])
})

test('what two people write in different paragraphs of one text file stays', async () => {
  const save = (contents: unknown) =>
    ask('file.saveFileData', '/md/a/a.md', { fileName: 'content', contents })
  mkdirSync(join(place.library, 'md/a'), { recursive: true })
  await save(textOf('a', 'b'))
  await ask('file.readFileData', '/md/a/a.md', 'content', undefined, true)
  writeFileSync(join(place.library, TEXT), JSON.stringify(textOf('a', 'there')))
  await save(textOf('here', 'b'))
  // Each side has changed one of the two paragraphs, so the text contains both changes and nothing
  // needs to be kept aside.
  expect(stored(TEXT)).toEqual(textOf('here', 'there'))
  expect(readdirSync(place.library)).toEqual(['md'])
})

test('a list that was changed before the last read is merged with what was read', async () => {
  const [old, newer] = [note('n', 'Old', 1), note('n', 'There', 2)]
  storeElsewhere('noteData.json', [old])
  await ask('file.getNoteData')
  storeElsewhere('noteData.json', [newer, note('there', '', 2)])
  await ask('file.getNoteData')
  const earlierSave = ask('file.updateNoteData', [newer, note('there', '', 2), note('here', '', 2)])
  // Gives the earlier save a turn to begin, so that the next request arrives while it is still
  // running.
  await nextTurn() // It is under way now.
  const own = [note('n', 'Here', 3), note('there', '', 2), note('here', '', 2)]
  // The last argument says that this list was edited from `old`, although the window has read
  // `newer` since. So "n" counts as changed on both sides: updateTime 3 wins over 2, and `newer`
  // is kept aside. The other two notes are the same on both sides and must not be doubled.
  await ask('file.updateNoteData', own, undefined, [old])
  await earlierSave
  expect(stored('noteData.json')).toEqual(own)
  expect(keptAside()).toEqual([[newer]])
})

test('the first list of a library is stored, also if it was changed before the last read', async () => {
  await ask('file.getNoteData')
  // The window names an empty list as its base while the disk has no file at all. That difference
  // must not pass for a deletion by others that outweighs the new note.
  await ask('file.updateNoteData', [note('n', 'First', 1)], undefined, [])
  expect(stored('noteData.json')).toEqual([note('n', 'First', 1)])
})

test('translations that two computers add to one document are all kept, and deleted ones stay deleted', async () => {
  const [document, part] = ['/media/a/a.mp4', 'media/a/translates.json']
  // A translation is a pair of its name and its content, and the merge tells translations apart by
  // that name.
  const translates = (...names: string[]) => names.map((name) => [name, [{ text: name }]])
  const change = async (...names: string[]) => {
    const parts = [{ fileName: 'translates', contents: translates(...names) }]
    await ask('file.saveFileData', document, parts)
  }
  mkdirSync(join(place.library, 'media/a'), { recursive: true })
  writeFileSync(join(place.library, part), JSON.stringify(translates('old')))
  await ask('file.readFileData', document, 'translates', undefined, true)
  writeFileSync(join(place.library, part), JSON.stringify(translates('old', 'there')))
  // Both sides start from "old" and add one name each, so neither addition may replace the other.
  await change('old', 'here')
  expect(stored(part)).toEqual(translates('old', 'there', 'here'))
  await ask('file.readFileData', document, 'translates', undefined, true)
  const changes = watchChanges()
  // Here the host changes the file itself on behalf of the window. The check that follows must not
  // take this for a change by somebody else.
  await ask('file.addTranslates', translates('added') as [string, unknown][], { path: document })
  await findSharedChanges(place.library)
  expect(changes, 'added by this window').toEqual([])
  // The window has read "there" and "here" and has had "added" stored, so it knows all three, and
  // leaving them out deletes them.
  await change('old')
  expect(stored(part)).toEqual(translates('old'))
})

test('corrected cues that replace those of another computer leave them aside', async () => {
  const [document, part] = ['/media/a/a.mp4', 'media/a/transcriptInfo.json']
  const cues = (text: string) => [{ text, start: 0, end: 1 }]
  mkdirSync(join(place.library, 'media/a'), { recursive: true })
  writeFileSync(join(place.library, part), JSON.stringify(cues('old')))
  await ask('file.readFileData', document, 'transcriptInfo', undefined, true)
  writeFileSync(join(place.library, part), JSON.stringify(cues('there')))
  // Both sides have changed the text of the same cue. Cues are not combined: the window's version
  // is stored and the other one is kept aside as a whole.
  await ask('file.saveFileData', document, [{ fileName: 'transcriptInfo', contents: cues('here') }])
  expect(stored(part)).toEqual(cues('here'))
  expect(keptAside()).toEqual([[cues('there')]])
})

test('annotations that two computers make in one document are all kept', async () => {
  const mark = (id: string) => ({ id, type: 'highlight', color: '#000000', sortIndex: '0', tags: [] })
  mkdirSync(join(place.library, 'pdf/a'), { recursive: true })
  writeFileSync(join(place.library, MARKS), JSON.stringify([mark('old')]))
  await ask('file.readFileData', '/pdf/a/a.pdf', 'annotations', undefined, true)
  writeFileSync(join(place.library, MARKS), JSON.stringify([mark('there'), mark('old')]))
  // The window leaves out "old", which it has read, so that one is deleted. "there" was added
  // after the read and stays.
  await ask('file.updateAnnotations', [mark('here')], '/pdf/a/a.pdf')
  expect(stored(MARKS)).toEqual([mark('there'), mark('here')])
})

test('a list that others write in the same instant, in the same length, is seen as changed', async () => {
  await ask('file.getNoteData')
  // The two writes fall into the same instant only by chance, so the race is repeated 29 times.
  for (let round = 1; round < 30; round++) {
    await ask('file.updateNoteData', [note('here', `${round}`, round)])
    // "here" and "tmpe" are equally long and all else is equal, so the size stays the same. The
    // file is overwritten in place rather than replaced, so it also keeps its identity on the
    // disk.
    writeFileSync(join(place.library, 'noteData.json'), JSON.stringify([note('tmpe', `${round}`, round)]))
    await ask('file.updateNoteData', [note('here', `${round}`, round), note('more', '', 1)])
    expect(stored('noteData.json').map(({ noteId }: NoteData) => noteId)).toContain('tmpe')
    // Makes the window know "tmpe" and "more", so that the first save of the next round removes
    // them and the lengths match again.
    await ask('file.getNoteData')
  }
})

test('a document that the host has added itself can be deleted at once', async () => {
  await ask('workspace.getFolderData')
  writeWorkspaces({ default: place.library })
  const folder = (await ask('workspace.saveFolder')) as FolderRecord
  expect(stored('folder.json')).toEqual([folder])
  // The window got the folder as the answer to saveFolder, not by reading the list. The host must
  // count its own addition as known to the window, or this empty list would not delete it.
  await ask('workspace.saveFolderData', [])
  expect(stored('folder.json')).toEqual([])
})

test('a folder that the host adds after a change by others can be moved to the trash at once', async () => {
  writeWorkspaces({ default: place.library })
  const there = { folderId: 'there', pid: '', name: '', level: 0 } as FolderRecord
  await ask('file.getLibraryIndex')
  storeElsewhere('folder.json', [there])
  const folder = (await ask('workspace.saveFolder')) as FolderRecord
  // The host added its folder to a list that already held "there". Only the new folder may count
  // as known to the window: it is deleted, while "there", which the window has not read, stays.
  await ask('file.saveLibraryIndex', { folders: [], trash: [{ id: folder.folderId } as TrashEntry] })
  expect(stored('folder.json')).toEqual([there])
})

test('changes by others are noticed without a save, once, and a file that was only touched is none', async () => {
  const changes = watchChanges()
  await ask('file.getNoteData')
  await ask('file.getData')
  await ask('file.updateData', [pdf('a')])
  // Changes the time of the file but not its content, so a check that went by time alone would
  // report it.
  utimesSync(join(place.library, 'file.json'), 1, 1)
  await findSharedChanges(place.library)
  expect(changes).toEqual([])
  storeElsewhere('noteData.json', [note('n', 'There', 3)])
  await findSharedChanges(place.library)
  // The second check finds what the first one has already reported, and must stay silent.
  await findSharedChanges(place.library)
  expect(changes).toEqual([place.library])
})

test('the empty folder of a drive that is away is no new library', async () => {
  await ask('file.getData')
  await ask('file.updateData', [pdf('a')])
  const drive = join(place.root, 'drive')
  // Leaves an empty folder at the library's path, as a mount point looks without its drive.
  renameSync(place.library, drive)
  mkdirSync(place.library)
  const missing = new CodedError('libraryMissing', { path: place.library })
  await expect(ask('file.getData')).rejects.toThrow(missing)
  await expect(ask('file.getNoteData')).rejects.toThrow(missing)
  await expect(ask('file.updateData', [])).rejects.toThrow(missing)
  await expect(ask('file.updateNoteData', [])).rejects.toThrow(missing)
  await expect(ask('workspace.saveFolder')).rejects.toThrow(missing)
  // The failed requests must not have left a file behind either, as the folder would then begin to
  // look like a library.
  expect(readdirSync(place.library)).toEqual([])
  rmSync(place.library, { recursive: true })
  renameSync(drive, place.library)
  // The failures must not have made the host forget the list or take it for empty: once the drive
  // is back, the document is there again.
  expect(await ask('file.getData')).toEqual([pdf('a')])
})

test('no check for changes begins while an earlier one waits for the drive', async () => {
  await ask('file.getData')
  let finish = (_content: string) => {}
  const content = new Promise<string>((resolve) => {
    finish = resolve
  })
  // The content is a promise that stays open, so the replacement of file.json cannot end and the
  // first check has to wait for it.
  const saving = replaceFile(join(place.library, 'file.json'), () => content)
  const waiting = findSharedChanges(place.library)
  // This check must return without waiting. `finish` is called only after it, so if it waited as
  // well, the test would hang until its time is up.
  await findSharedChanges(place.library)
  finish('[]')
  await Promise.all([saving, waiting])
})
