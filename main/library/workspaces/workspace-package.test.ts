/*
 * Runs the export and import handlers on real files in a temporary folder, with dialogs that
 * answer the shared `picked`. Before each test, two registered libraries are written, `From` as
 * the package and `To` as the target, which overlap in some records and files. A test changes them
 * with `put`, sets `picked` before it calls a handler, and then reads the result from `To`. File
 * times decide some merges, so they are set after the last write to a file.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { CodedError } from '../../../base/errors/coded-error'
import type { WorkspaceRecord } from '../../../bridge/records'
import { type GroupContext, resolveUserDataPath } from '../../host'
import { makeZip, temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { workspacePackageRequests } from './workspace-package'

const place = temporaryLibrary()
const library = (name: string) => join(place.root, `${name}.library`)

/**
 * Strings are written as they are, which allows broken JSON such as `{`. Files that aren't named
 * stay, so a test replaces only some of the files from `beforeEach`.
 */
function put(folder: string, files: Record<string, unknown>) {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), typeof content === 'string' ? content : JSON.stringify(content))
  }
}
const read = (name: string) => {
  const text = readFileSync(join(library('To'), name), 'utf8')
  return name.endsWith('.json') ? JSON.parse(text) : text
}

/**
 * The answer of both dialogs. `undefined` is a cancelled dialog: no path for saving, and an empty
 * list for opening.
 */
let picked: string | undefined
const { 'workspace.exportWorkspace': exportTo, 'workspace.importWorkspace': importInto } =
  workspacePackageRequests({
    platform: { dialogs: { save: async () => picked, open: async () => (picked ? [picked] : []) } },
  } as unknown as GroupContext)
/**
 * The path must be one that `writeWorkspaces` has registered, because both handlers refuse a
 * folder that is no workspace's library.
 */
const workspace = (name: string) => ({ workspaceId: name, name, path: library(name) }) as WorkspaceRecord

beforeEach(() => {
  writeWorkspaces({ From: library('From'), To: library('To') })
  // Beside plain documents there are a record without a file (`missing`), a path that climbs out
  // of the package (`hostile`), a path that names a list (`list`), and a file without a record
  // (`unlisted`).
  put(library('From'), {
    'file.json': [
      { fileId: 'both', path: '/pdf/both/both.pdf', workspaceId: 'From', name: 'theirs' },
      { fileId: 'new', path: '/pdf/new/new.pdf', workspaceId: 'From' },
      { fileId: 'root', path: '/root.pdf' },
      { fileId: 'missing', path: '/pdf/missing/missing.pdf' },
      { fileId: 'hostile', path: '/../../sources/a.pdf' },
      { fileId: 'list', path: '/tags.json' },
    ],
    'folder.json': [{ folderId: 'f', worspacePath: library('From'), workspaceId: 'From' }],
    'noteData.json': [{ noteId: 'a', title: 'theirs' }, { noteId: 'b' }],
    'summaryData.json': [
      ['a', 'theirs'],
      ['b', 1],
    ],
    'questions.json': ['one', 'two'],
    'settings.json': { a: 'theirs', b: 1 },
    'tags.json': [{ uuid: 'theirs', text: '' }],
    'damaged.json': '{',
    'root.pdf': 'theirs',
    'root.pdf.annotations.json': ['theirs'],
    'pdf/both/both.pdf': 'theirs',
    'pdf/new/new.pdf': 'new',
    'pdf/new/deep/cover.png': 'cover',
    'pdf/unlisted/unlisted.pdf': 'unlisted',
    'pdf/trashed/trashed.pdf': 'trashed',
    'trash.json': [
      {
        id: 'trashed',
        name: '',
        classify: 'pdf',
        originalData: { fileId: 'trashed', path: '/pdf/trashed/trashed.pdf', workspaceId: 'From' },
      },
    ],
    'note/b/b.png': 'picture',
    'wiki-data/algebra.json': { wikiId: 'algebra' },
  })
  // The link lies in the folder of a listed document, which is copied with all its subfolders, so
  // it would arrive in `To` if links weren't skipped.
  symlinkSync('/etc/hostname', join(library('From'), 'pdf/new/link'))
  put(library('To'), {
    'file.json': [{ fileId: 'both', name: 'mine' }],
    'noteData.json': [{ noteId: 'a', title: 'mine' }],
    'summaryData.json': [['a', 'mine']],
    'questions.json': ['two'],
    'settings.json': { a: 'mine' },
    'tags.json': [{ uuid: 'mine' }],
    'pdf/both/both.pdf': 'mine',
  })
})

/** No import leaves its unpacked copy, which can be large, not even a failed one. */
afterEach(() => {
  // The folder itself may not exist when nothing was staged, which counts as empty.
  const copies = resolveUserDataPath('SivuData/tempData')
  expect(existsSync(copies) ? readdirSync(copies) : []).toEqual([])
})

/**
 * One path serves both steps: the export saves to it, and the import then opens it.
 */
async function importArchive() {
  picked = join(place.root, 'From.zip')
  expect(await exportTo?.(workspace('From'))).toEqual({ success: true, path: picked })
  return importInto?.(workspace('To'))
}

/**
 * Picking `file.json` stands for the folder around it, so the library is imported without an
 * archive.
 */
async function importFolder() {
  picked = join(library('From'), 'file.json')
  return importInto?.(workspace('To'))
}

test.each([
  ['archive', importArchive],
  ['folder', importFolder],
])('another workspace is taken in from its %s, and what was there stays', async (_, run) => {
  // The answer holds the lists of the package, not the merged ones: `questions.json` is `one, two`
  // here but `two, one` in the library.
  expect(await run()).toMatchObject({ success: true, data: { 'questions.json': ['one', 'two'] } })
  const documents: { fileId: string; name?: string; workspaceId?: string }[] = read('file.json')
  // Known records come first, then the new ones in the package's order. `both` is there once,
  // because its `fileId` is known.
  expect(documents.map(({ fileId }) => fileId)).toEqual(['both', 'new', 'root', 'missing', 'hostile', 'list'])
  expect(documents[0]?.name).toBe('mine')
  expect(documents[1]?.workspaceId).toBe('To')
  // Only the path of a folder record is changed to the target; its `workspaceId` stays that of the
  // package.
  expect(read('folder.json')).toMatchObject([
    { folderId: 'f', worspacePath: library('To'), workspaceId: 'From' },
  ])
  expect(read('noteData.json')).toMatchObject([{ noteId: 'a', title: 'mine' }, { noteId: 'b' }])
  // Pairs are matched by their first element, and plain texts, as in `questions.json`, by
  // themselves.
  expect(read('summaryData.json')).toEqual([
    ['a', 'mine'],
    ['b', 1],
  ])
  expect(read('questions.json')).toEqual(['two', 'one'])
  expect(read('settings.json')).toEqual({ a: 'mine', b: 1 })
  // Although a document's path names `tags.json`, it is merged as a list. Copied as a document of
  // the root, it would skip the merge by key.
  expect(read('tags.json')).toEqual([{ uuid: 'mine' }, { uuid: 'theirs', text: '' }])
  // The file is replaced although the record above stays `mine`: records are matched by key, files
  // by content.
  expect(read('pdf/both/both.pdf')).toBe('theirs')
  expect(read('pdf/new/deep/cover.png')).toBe('cover')
  expect(read('root.pdf')).toBe('theirs')
  // A side file in the root is found by its name, which continues `root.pdf` after a dot.
  expect(read('root.pdf.annotations.json')).toEqual(['theirs'])
  expect(read('note/b/b.png')).toBe('picture')
  expect(read('wiki-data/algebra.json')).toEqual({ wikiId: 'algebra' })
  expect(read('trash.json')).toMatchObject([{ originalData: { workspaceId: 'To' } }])
  expect(read('pdf/trashed/trashed.pdf')).toBe('trashed')
  // `damaged.json` can't be parsed and is skipped with a warning. `pdf/missing` has no folder in
  // the package, so none is created for it.
  const absent = ['pdf/unlisted', 'damaged.json', 'pdf/new/link', 'pdf/missing']
  expect(absent.filter((name) => existsSync(join(library('To'), name)))).toEqual([])
})

test.each([
  ['archive', importArchive],
  ['folder', importFolder],
])('an older copy in an %s takes nothing that was added to a document since', async (_, run) => {
  const mark = (id: string, day: number, text: string) => ({ id, text, dateModified: `2026-01-0${day}` })
  const chat = (chatId: string, day: number) => ({ chatId, updateTime: Date.UTC(2026, 0, day) })
  const sideFiles = (marks: object[], chats: object[], translates: [string, string][], content: string) => ({
    'pdf/both/annotations.json': marks,
    'root.pdf.annotations.json': marks,
    'pdf/both/conversations.json': chats,
    'pdf/both/translates.json': translates,
    'pdf/both/content.json': [content],
    'pdf/both/metadata.json': { content },
  })
  // Each side has one newer edit and one mark of its own, so neither list as a whole is the right
  // result.
  const [ours, theirs] = [
    [mark('edited here', 2, 'new'), mark('edited there', 1, 'old'), mark('added here', 2, 'new')],
    [mark('edited here', 1, 'old'), mark('edited there', 2, 'new'), mark('only there', 1, 'new')],
  ]
  put(library('To'), sideFiles(ours, [chat('a', 2), chat('b', 2)], [['1', 'one']], 'ours'))
  put(library('From'), sideFiles(theirs, [chat('a', 1), chat('c', 1)], [['2', 'two']], 'theirs'))
  // `content.json` is older in the package (2020 against 2021), so the library's stays. The
  // archive must carry this time too, or the unpacked file would count as just written and win.
  utimesSync(join(library('From'), 'pdf/both/content.json'), new Date(2020, 0), new Date(2020, 0))
  utimesSync(join(library('To'), 'pdf/both/content.json'), new Date(2021, 0), new Date(2021, 0))
  // Only the library's `metadata.json` is dated back, so the package's, written just now, wins.
  utimesSync(join(library('To'), 'pdf/both/metadata.json'), new Date(2020, 0), new Date(2020, 0))
  await run()
  const merged = [ours[0], theirs[1], ours[2], theirs[2]]
  expect([read('pdf/both/annotations.json'), read('root.pdf.annotations.json')]).toMatchObject([
    merged,
    merged,
  ])
  expect(read('pdf/both/conversations.json')).toEqual([chat('a', 2), chat('b', 2), chat('c', 1)])
  expect(read('pdf/both/translates.json')).toEqual([
    ['1', 'one'],
    ['2', 'two'],
  ])
  expect(read('pdf/both/content.json')).toEqual(['ours'])
  expect(read('pdf/both/metadata.json')).toEqual({ content: 'theirs' })
  // The folder's name isn't known beforehand, so it is read from the disk.
  const [time = ''] = readdirSync(join(library('To'), '.replaced'))
  expect(read(`.replaced/${time}/pdf/both/metadata.json`)).toEqual({ content: 'ours' })
  expect([read('pdf/both/both.pdf'), read(`.replaced/${time}/pdf/both/both.pdf`)]).toEqual(['theirs', 'mine'])
})

test.each([
  ['this library', 'To', 'From'],
  ['the package', 'From', 'To'],
])(
  'a recording has its cues and their translations from %s if that has the newer cues',
  async (_, newer, older) => {
    const cues = (text: string) => [{ text, timestamps: { from: '00:00:00,000', to: '00:00:01,000' } }]
    for (const name of [newer, older]) {
      put(library(name), {
        'media/talk/transcriptInfo.json': cues(name),
        'media/talk/translates.json': [['1', [{ text: name }]]],
      })
    }
    // Only the older side has this part. It must not remain in `To`, whether it lay there already
    // or would come with the package.
    put(library(older), { 'media/talk/translates.original.json': [['1', [{ text: older }]]] })
    utimesSync(join(library(older), 'media/talk/transcriptInfo.json'), new Date(2020, 0), new Date(2020, 0))
    // The translations of the newer side get the older date, so a choice by their own time would
    // take the wrong ones. The transcript's time must decide.
    utimesSync(join(library(newer), 'media/talk/translates.json'), new Date(2020, 0), new Date(2020, 0))
    put(library('From'), { 'file.json': [{ fileId: 'talk', path: '/media/talk/talk.mp4' }] })

    await importFolder()
    expect(read('media/talk/transcriptInfo.json')).toEqual(cues(newer))
    expect(read('media/talk/translates.json')).toEqual([['1', [{ text: newer }]]])
    expect(existsSync(join(library('To'), 'media/talk/translates.original.json'))).toBe(false)
  },
)

test('damaged records of a package do not enter the lists, and are kept aside', async () => {
  const damaged = [{ fileId: 'odd', name: { a: 1 }, mine: 1 }, null]
  put(library('From'), { 'file.json': damaged })
  await importFolder()
  // `slice(1)` skips the library's own `both`. The unusable name becomes empty, the unknown field
  // `mine` stays, and `null` is dropped.
  expect(read('file.json').slice(1)).toMatchObject([{ fileId: 'odd', name: '', mine: 1 }])
  const [copy = ''] = readdirSync(library('To')).filter((name) => name.startsWith('file.json.damaged'))
  expect(JSON.parse(read(copy))).toEqual(damaged)
})

test('a list under another spelling is merged like any other, and hidden folders stay out', async () => {
  put(library('From'), {
    'Conversations.JSON': [{ chatId: 'c' }],
    'file.json': [{ fileId: 'git', path: '/.git/config' }],
    '.git/config': 'stranger',
  })
  await importFolder()
  expect(read('conversations.json')).toMatchObject([{ chatId: 'c' }])
  // Names are compared as the folder lists them, because `existsSync` would find either spelling
  // on a file system that ignores case.
  expect(readdirSync(library('To')).filter((name) => /^(Conv|\.git)/.test(name))).toEqual([])
})

test('what is no workspace changes nothing', async () => {
  picked = undefined
  expect(await importInto?.(workspace('To'))).toEqual({ success: false })
  put(place.sources, { 'a.json': [], 'b.txt': 'text' })
  picked = place.sources
  expect(await importInto?.(workspace('To'))).toMatchObject({
    success: false,
    message: 'folder file unexist',
  })
  picked = join(place.sources, 'b.txt')
  await expect(importInto?.(workspace('To'))).rejects.toThrow('is no archive')
  // An object passes as a present `file.json` and fails only when the lists are checked. That
  // happens before the first write, so note `b` must not have been added.
  put(place.sources, { 'file.json': {}, 'noteData.json': [{ noteId: 'b' }] })
  picked = place.sources
  await expect(importInto?.(workspace('To'))).rejects.toThrow('A list was expected')
  expect(read('noteData.json')).toHaveLength(1)
})

test('a small package that unpacks to an absurd size is not unpacked', async () => {
  picked = join(place.sources, 'package.zip')
  // The zeros compress to almost nothing, so the archive is tiny beside the 32 MiB it unpacks to.
  await makeZip(picked, { 'file.json': '[]', 'md/a/a.md': new Uint8Array(32 * 1024 * 1024) })
  await expect(importInto?.(workspace('To'))).rejects.toThrow('absurd size')
})

test('a workspace without documents is not exported', async () => {
  const empty = workspace('To')
  rmSync(empty.path, { recursive: true })
  // `[]` is two bytes, the largest size that still counts as empty. The kept copy is larger, but
  // names that start with a dot don't count.
  put(empty.path, { 'file.json': [], '.replaced/then/file.json': ['old'] })
  // The dialog would give a path, so the absent archive shows that the export stopped before
  // writing.
  picked = join(place.root, 'empty.zip')
  await expect(exportTo?.(empty)).rejects.toThrow(new CodedError('emptyWorkspace', { name: 'To' }))
  expect(existsSync(picked)).toBe(false)
})
