// The window, synced lists and imported packages name the files that are written and deleted. Whatever they name, only
// that one thing in its own library may change.
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type {
  DocumentPlace,
  LibraryFileRecord,
  NoteData,
  PanelState,
  WorkspaceRecord,
} from '../../bridge/records'
import { resolveUserDataPath } from '../host'
import { ask } from './testing/ask'
import { temporaryLibrary, writeWorkspaces } from './testing/fixtures'

const place = temporaryLibrary()

// Both libraries get the same files, so a path that escapes from A into B would hit something real
// and the change would show. `symlinkSync` fails when the link exists, so this relies on the
// fixture to clear the folder between tests.
beforeEach(() => {
  writeWorkspaces({ A: place.library, B: join(place.root, 'B.library') })
  // "wiki-data" and "Wiki-Data" are one folder where the file system ignores case. Writing the
  // same text twice does no harm there.
  const files = [
    'pdf/a/a.pdf',
    'pdf/a/cover.png',
    'note/n/a.png',
    'wiki-data/w.json',
    'Wiki-Data/w.json',
    '.replaced/time/w.json',
    'file.json',
    'root.pdf',
  ]
  for (const library of [place.library, join(place.root, 'B.library')]) {
    for (const path of files) {
      mkdirSync(dirname(join(library, path)), { recursive: true })
      writeFileSync(join(library, path), '[]')
    }
  }
  writeFileSync(join(place.sources, 'a.txt'), 'text')
  // The link leads to a folder that exists and holds "a.txt", so a request that followed it would
  // find a real file instead of failing by chance.
  symlinkSync(place.sources, join(place.library, 'note/link-out'))
})

/** Returns every file below the folder of this test, with its content. */
function contents() {
  // Sorted, so that two snapshots can be compared whatever order the file system lists its entries
  // in.
  const paths = readdirSync(place.root, { recursive: true, encoding: 'utf8' }).sort()
  return paths.map((path) => {
    const file = join(place.root, path)
    // `statSync` and `readFileSync` follow links, so a link to a file appears with the text of its
    // target. A link without a target would throw here.
    return [path, statSync(file).isFile() ? readFileSync(file, 'utf8') : 'folder']
  })
}

const part = { fileName: 'x', contents: 'text' }
const file = { fileName: 'x', ext: 'txt', data: 'text' }
const panel: PanelState = { glossaryDraft: 'a', enabled: true, updatedAt: 1 }
const document = { path: '/pdf/a/a.pdf' }
const source = () => join(place.sources, 'a.txt')
/**
 * `more` comes last and may replace any field with a wrong value. The cast lets such a record
 * through the type check.
 */
const workspace = (more: Partial<WorkspaceRecord>) =>
  ({ workspaceId: 'new', name: 'New', path: place.root, ...more }) as WorkspaceRecord

type Attempt = (wrong: string) => Promise<unknown>

/** Each request gets a wrong path in place of a record's path. */
const byPath: Record<string, Attempt> = {
  // Only the path varies within a request, either as a plain string or inside a record, so a
  // refusal can be traced to it.
  updateTxt: (path) => ask('file.updateTxt', path, 'text'),
  updatePDFFile: (path) => ask('file.updatePDFFile', Buffer.from('bytes'), path),
  updateAnnotations: (path) => ask('file.updateAnnotations', [], path),
  updateTranslateData: (path) => ask('file.updateTranslateData', [], { path }),
  addTranslates: (path) => ask('file.addTranslates', [], { path }),
  updateOcrContents: (path) => ask('file.updateOcrContents', [], { path }),
  saveTranslateWords: (path) => ask('file.saveTranslateWords', [], path),
  saveTranslatePanelState: (path) => ask('file.saveTranslatePanelState', path, undefined, panel),
  savePdfTranslatePanelState: (path) => ask('file.savePdfTranslatePanelState', path, undefined, panel),
  saveFileConversations: (path) => ask('conversation.saveFileConversations', path, undefined, []),
  saveExtFile: (path) => ask('file.saveExtFile', path, file),
  copyExtFileFromPath: (path) => ask('file.copyExtFileFromPath', path, { ...file, sourcePath: source() }),
  copyFile: (path) => ask('file.copyFile', [source()], { path }, 'audios'),
  deletePluginTranslate: (path) => ask('file.deletePluginTranslate', { path }, 'a'),
  deleteNoteImg: (path) => ask('file.deleteNoteImg', path),
}

/** Each request gets a wrong id or name, which would become the name of a single file or folder. */
const byName: Record<string, Attempt> = {
  'note that is removed': (noteId) => ask('file.updateNoteData', [], { noteId }),
  'note of a picture': (noteId) => ask('file.saveNoteImg', source(), noteId),
  'learning wiki': (wikiId) => ask('file.saveWikiDataItem', { wikiId: wikiId?.trim() || '..' }),
  'learning wiki that is deleted': (wikiId) => ask('file.deleteWikiDataItem', wikiId?.trim() || '../w'),
  // A translation is addressed by a document and an id, which names a folder beside that document.
  translation: (id) => ask('file.deletePluginTranslate', document, id),
  'part of a document': (fileName) => ask('file.saveFileData', document.path, { ...part, fileName }),
  'part that is deleted': (fileName) => ask('file.saveFileData', document.path, { fileName }),
  'second part': (fileName) => ask('file.saveFileData', document.path, [part, { ...part, fileName }]),
  'part of the library': (fileName) => ask('file.saveFileData', '', { ...part, fileName }),
  'file beside a document': (fileName) => ask('file.saveExtFile', document.path, { ...file, fileName }),
  'folder of copies': (name) => ask('file.copyFile', [source()], document, name),
  'new workspace': (name) => ask('workspace.saveWorkspace', workspace({ name })),
  'folder on disk': (name) => ask('workspace.renameFolder', place.sources, name),
}

/**
 * Besides empty paths and steps upwards, the list has a path through the link, files that the
 * library keeps for itself, and a null byte. "FILE~1.JSO" is the short name that Windows may give
 * to "file.json", so comparing the plain text of names wouldn't recognize it.
 */
const wrongPaths = [
  '',
  '/',
  '.',
  '/pdf/..',
  '/..',
  '/../B.library/pdf/a/a.pdf',
  '../../etc/x',
  '/note/link-out/a.txt',
  '/FILE~1.JSO',
  '/wiki-data/w.json',
  '/pdf/a/Conversations.json',
  'a\0b',
  undefined as never,
]
/**
 * These must each become one file or folder, so a slash is already wrong here, unlike in the paths
 * above.
 */
const wrongNames = ['', ' ', '..', '../b', '../../pdf', '/', 'a\0b', undefined as never]

// Each row carries its own list of wrong values, and the loop tries them one after another within
// a single test.
test.each([
  ...Object.entries(byPath).map(([name, attempt]) => [name, attempt, wrongPaths] as const),
  ...Object.entries(byName).map(([name, attempt]) => [name, attempt, wrongNames] as const),
])('a wrong path or name fails and changes nothing: %s', async (_, attempt, wrongs) => {
  // One snapshot serves the whole loop, since every attempt has to leave the files as they were.
  const before = contents()
  for (const wrong of wrongs) {
    await expect(attempt(wrong), `"${wrong}" must fail`).rejects.toThrow()
    // A request could write first and throw afterwards, so the rejection alone proves too little.
    // In the case "second part", a valid part comes before the wrong one: all names have to be
    // checked before the first is written.
    expect(contents(), `"${wrong}" must change nothing`).toEqual(before)
  }
})

/** These requests take absolute paths, or return a failure instead of throwing. */
test.each<[string, () => Promise<unknown>, unknown?]>([
  ['a list for no library', () => ask('file.updateData', [], place.sources)],
  ['no list', () => ask('file.updateData', undefined as never)],
  ['notes that are no list', () => ask('file.updateNoteData', {} as NoteData[])],
  ['a document instead of a note picture', () => ask('file.deleteNoteImg', '/pdf/a/a.pdf')],
  ['all pictures of a note', () => ask('file.deleteNoteImg', '/note/n')],
  ['a relative folder', () => ask('file.deleteFolder', 'sources')],
  ['no folder', () => ask('file.deleteFolder', '')],
  ['a folder instead of a file', () => ask('file.deleteFile', place.sources)],
  ['no file', () => ask('file.deleteFile', '')],
  ['a relative new folder', () => ask('file.ensureDir', '')],
  ['text at a relative place', () => ask('file.saveExtFile', 'a.txt', file, true)],
  ['an empty document', () => ask('file.updatePDFFile', new Uint8Array(), document.path)],
  ['the root as a translation', () => ask('file.deletePluginTranslate', { path: '/root.pdf' }, 'pdf')],
  ['the wikis as a translation', () => ask('file.deletePluginTranslate', { path: '/root.pdf' }, 'Wiki-Data')],
  ['old versions as a translation', () => ask('file.deletePluginTranslate', { path: '/a.pdf' }, '.replaced')],
  ['a workspace without an id', () => ask('workspace.saveWorkspace', workspace({ workspaceId: '' }))],
  ['a workspace at a relative place', () => ask('workspace.saveWorkspace', workspace({ path: 'a' }))],
  ['a library renamed on disk', () => ask('workspace.renameFolder', place.library, 'b')],
  [
    'no folder of the tree',
    () => ask('workspace.deleteFolder', ''),
    { succuss: false, message: 'folder not exist' },
  ],
  ['a wrong workspace', () => ask('workspace.deleteWorkspace', workspace({ path: place.sources })), false],
])('a request for %s fails and changes nothing', async (_, attempt, answer) => {
  const before = contents()
  // A row without a third value expects an exception. The others expect exactly that reply, which
  // may be `false`, hence the comparison with undefined.
  if (answer === undefined) await expect(attempt()).rejects.toThrow()
  else expect(await attempt()).toEqual(answer)
  expect(contents()).toEqual(before)
})

// "/pdf", "/pdf/a" and "/note" are folders that exist, so taking one of them for a document would
// delete everything in it.
test.each([
  '',
  '/',
  '/..',
  '/pdf',
  '/pdf/a',
  '/note',
  '/file.json',
  '/File.JSON',
  '/../B.library/pdf/a/a.pdf',
  '/note/link-out/a.txt',
  '/FILE~1.JSO',
  '/wiki-data/w.json',
  undefined as never,
])('emptying the trash of a document at %j deletes nothing', async (path) => {
  // Saves the empty trash once before the snapshot. Otherwise the list that the second call writes
  // could itself look like a change.
  await ask('file.saveTrash', [])
  const before = contents()
  // This request reports the refusal as `false` and doesn't throw, unlike those above.
  expect(await ask('file.saveTrash', [], [{ path }])).toBe(false)
  expect(contents()).toEqual(before)
})

test('another document is no translation', async () => {
  // Makes "a.pdf" a known document, whose folder is "pdf/a".
  await ask('file.updateData', [{ fileId: 'a', path: '/pdf/a/a.pdf' } as LibraryFileRecord])
  // For the document "/pdf/b.pdf", the id "a" would lead to "/pdf/a", which is the folder of the
  // other document and not a translation.
  await expect(ask('file.deletePluginTranslate', { path: '/pdf/b.pdf' }, 'a')).rejects.toThrow()
  expect(readdirSync(join(place.library, 'pdf/a'))).toContain('a.pdf')
})

test('a document behind a link out of the library is not read, and the error says so', async () => {
  const path = '/note/link-out/a.txt'
  // The existence check still answers true for such a document. Only reading it fails, with a code
  // that tells this case from a missing file.
  expect(await ask('file.fileExist', { path } as DocumentPlace)).toBe(true)
  await expect(ask('file.readFileUint8', path)).rejects.toMatchObject({ code: 'linkLeavesLibrary' })
})

test('what the library keeps for itself is no document behind a link either', async () => {
  // The link points to the library itself, so "/link/file.json" is "file.json" under another name.
  // Its target lies inside the library, so a check for leaving it isn't enough: the resolved path
  // must be compared with the reserved names.
  symlinkSync('.', join(place.library, 'link'))
  symlinkSync('wiki-data/w.json', join(place.library, 'wiki.md'))
  for (const path of ['/link/file.json', '/link/wiki-data/w.json', '/wiki.md']) {
    await expect(ask('file.readFileUint8', path)).rejects.toThrow()
    await expect(ask('file.updateTxt', path, 'text')).rejects.toThrow()
    // The reply isn't checked here. What counts is that the files below survive and that no
    // erasure is noted for later.
    await ask('file.saveTrash', [], [{ path }])
  }
  expect(existsSync(resolveUserDataPath('erased-documents.jsonl'))).toBe(false) // It isn't tried again at each start.
  expect(readFileSync(join(place.library, 'file.json'), 'utf8')).toBe('[]')
  expect(readFileSync(join(place.library, 'wiki-data/w.json'), 'utf8')).toBe('[]')
})

// Each row names the file that is replaced by a link, and a request that would read it.
test.each<[string, string, () => Promise<unknown>]>([
  ['the list of documents', 'file.json', () => ask('file.getData')],
  ['the folders', 'folder.json', () => ask('workspace.getFolderData')],
  ['the trash', 'trash.json', () => ask('file.getTrash')],
  ['tags', 'tags.json', () => ask('file.getTags')],
  ['chats', 'conversations.json', () => ask('conversation.getGlobalConversations')],
  ['chats of older versions', 'chatList.json', () => ask('conversation.migrateLegacyChatList')],
  ['questions', 'questions.json', () => ask('file.readTxt', 'questions.json')],
  ['a learning wiki', 'wiki-data/private.json', () => ask('file.getWikiData')],
  ['a picture', 'private.png', () => ask('file.saveNoteImg', join(place.library, 'private.png'), 'n')],
  ['a damaged list', 'tags.json', () => ask('file.repairLists')],
])('a link out of the library brings no private text into it: %s', async (_, name, attempt) => {
  const link = join(place.library, name)
  // The first text is no JSON and the second is a valid list, so both the handling of damaged
  // files and the normal way of reading are tried.
  for (const text of ['private', '[{"chatId":"private","name":"private"}]']) {
    writeFileSync(join(place.root, 'private'), text)
    // `symlinkSync` fails when the name is taken, as "file.json" is by the setup. `force` covers
    // the names that don't exist yet.
    rmSync(link, { force: true })
    symlinkSync(join(place.root, 'private'), link)
    // A request may fail or answer, as long as neither the reply nor the error code holds the
    // private text.
    const reply = await attempt().catch((error) => error.code)
    // `JSON.stringify` returns undefined for an undefined reply, which the matcher couldn't
    // search.
    expect(JSON.stringify(reply) ?? '').not.toContain('private')
    // The link has to go before the snapshot, because `contents` follows links and would find the
    // private text behind it.
    rmSync(link)
    const others = contents().filter(([path]) => path !== 'private')
    // `join` puts path and content into one string, so a copy is noticed by its name as well as by
    // its text.
    expect(others.filter((file) => file.join().includes('private'))).toEqual([])
  }
})

test('a new workspace copies nothing from behind the links of its library', async () => {
  const path = join(place.root, 'added.library')
  mkdirSync(path)
  writeFileSync(join(place.root, 'private'), 'private')
  symlinkSync(join(place.root, 'private'), join(path, 'file.json'))
  await ask('workspace.saveWorkspace', workspace({ path }))
  // The link is still the only entry, so no copy of its target was put beside it.
  expect(readdirSync(path)).toEqual(['file.json'])
})

test('a library that lies behind a link as a whole can be used', async () => {
  const path = join(place.root, 'linked.library')
  symlinkSync(join(place.root, 'B.library'), path)
  writeWorkspaces({ Linked: path })
  // The tags are written and read back through the link. What counts is whether a file leaves the
  // real folder of the library, not whether the path to the library has a link in it.
  await ask('file.saveTags', [{ uuid: 't', text: 'Tag', cTime: 1 }])
  expect(await ask('file.getTags')).toMatchObject([{ uuid: 't', text: 'Tag', cTime: 1 }])
  expect(await ask('file.getData')).toEqual([])
})

test('a library behind a link inside another library can be used', async () => {
  const path = join(place.library, 'linked.library')
  symlinkSync(join(place.root, 'B.library'), path)
  // The inner library comes first and is the one in use. Seen from the library around it, its
  // files lie behind a link that leads out, yet they must be readable as its own.
  writeWorkspaces({ Linked: path, Around: place.library })
  expect(await ask('file.getData')).toEqual([])
})
