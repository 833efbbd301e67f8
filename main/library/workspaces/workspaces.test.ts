import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  watch,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { LibraryFileRecord, WorkspaceRecord } from '../../../bridge/records'
import { noteUsedLibrary, userDataFolder, workspaceListPath } from '../../host'
import { stateFiles } from '../sync/state-files'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { switchFromMissingLibrary } from './workspace-list'

/** A file or folder that can't be deleted, while everything else can. */
const disk = vi.hoisted(() => ({ busyFile: '' }))
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>()
  const rm: typeof real.rm = async (path, options) => {
    if (!disk.busyFile.startsWith(String(path))) return real.rm(path, options)
    for (const name of await real.readdir(path).catch(() => []))
      await rm(`${path}/${name}`, options).catch(() => {})
    throw Object.assign(new Error('EBUSY'), { code: 'EBUSY' })
  }
  return { ...real, rm }
})

const place = temporaryLibrary()
beforeEach(() => {
  disk.busyFile = ''
})
const save = (workspace: WorkspaceRecord) => ask('workspace.saveWorkspace', workspace)
const remove = (workspace: WorkspaceRecord) => ask('workspace.deleteWorkspace', workspace)
const getAll = () => ask('workspace.getWorkspace')

const workspace = (name: string, path = place.root, isCurrent = false): WorkspaceRecord => ({
  workspaceId: name,
  name,
  path,
  isCurrent,
  icon: '',
  describe: '',
})
const library = (name: string) => join(place.root, `${name}.library`)
const names = (list: WorkspaceRecord[] | false) =>
  list ? list.map(({ name, isCurrent }) => (isCurrent ? `${name}*` : name)).join(' ') : list
const stored = () => JSON.parse(readFileSync(workspaceListPath(), 'utf8')) as WorkspaceRecord[]

test('before any list is stored there is the default workspace', async () => {
  const [one, two] = [await getAll(), await getAll()]
  expect(one).toMatchObject([{ name: 'SIVU AI', path: place.library, describe: 'default workspace' }])
  expect(one[0]?.workspaceId).not.toBe(two[0]?.workspaceId)
  rmSync(place.library, { recursive: true })
  expect(await getAll()).toEqual([])
})

test('a new workspace gets a library folder, which no other can have', async () => {
  writeWorkspaces({ A: library('A') })
  const added = await save(workspace('Books', place.root, true))
  expect(added).toMatchObject({ success: true, workspaceData: [{ isCurrent: false }, { isCurrent: true }] })
  expect(existsSync(library('Books'))).toBe(true)
  const again = await save({ ...workspace('Books'), workspaceId: 'other' })
  expect(again).toEqual({
    success: false,
    message: 'workspace already exist',
    existWorkspace: { ...workspace('Books', library('Books'), true) },
  })
  await save({ ...workspace('A', library('A')), describe: 'changed' })
  expect(stored()).toEqual([
    { ...workspace('A', library('A')), describe: 'changed' },
    workspace('Books', library('Books'), true),
  ])
})

test.each([
  ['A', 'B* C'],
  ['B', 'A* C'],
])('deleting %s leaves %s', async (name, left) => {
  writeWorkspaces({ A: library('A'), B: library('B'), C: library('C') })
  expect(names(await remove(workspace(name, library(name), name === 'A')))).toBe(left)
  expect(names(stored())).toBe(left)
  expect(existsSync(library(name))).toBe(false)
})

test('deleting a workspace forgets none whose drive is away', async () => {
  writeWorkspaces({ A: library('A'), B: library('B'), Away: library('Away') })
  rmSync(library('Away'), { recursive: true })
  await remove(workspace('B', library('B')))
  expect(names(stored())).toBe('A* Away')
  await remove(workspace('A', library('A'), true))
  expect(names(stored())).toBe('Away SIVU AI*')
})

test('an existing library is listed under the id of its documents, or else they take its new one', async () => {
  writeWorkspaces({ A: library('A') })
  const [old, copy] = [library('Old'), library('Copy')]
  for (const path of [old, copy]) {
    mkdirSync(path)
    const documents = ['a', 'b'].map((fileId) => ({ fileId, name: fileId, path: '', workspaceId: 'old-id' }))
    writeFileSync(join(path, 'file.json'), JSON.stringify(documents))
    writeFileSync(
      join(path, 'folder.json'),
      JSON.stringify([{ folderId: 'f', workspaceId: 'old-id', worspacePath: '' }]),
    )
  }
  await save({ ...workspace('Old'), workspaceId: 'new' })
  await save({ ...workspace('Copy', place.root, true), workspaceId: 'newer' })
  expect(stored().map(({ workspaceId }) => workspaceId)).toEqual(['A', 'old-id', 'newer'])
  const ids = async (id: string) => (await ask('file.getData', id)).map(({ workspaceId }) => workspaceId)
  expect([await ids('old-id'), await ids('newer')]).toEqual([
    ['old-id', 'old-id'],
    ['newer', 'newer'],
  ])
  expect(await ask('workspace.getFolderData')).toMatchObject([{ workspaceId: 'newer', worspacePath: copy }])
})

test('a library that is chosen as the folder of a new workspace is opened, whatever its name', async () => {
  writeWorkspaces({ A: library('A') })
  const renamed = join(place.root, 'Shared books')
  mkdirSync(renamed)
  writeFileSync(join(renamed, 'file.json'), '[]')
  mkdirSync(library('New'))
  await save(workspace('Renamed', renamed))
  await save(workspace('Other', library('New')))
  expect(stored().map(({ path }) => path)).toEqual([library('A'), renamed, library('New')])
  expect(readdirSync(renamed)).toEqual(['file.json'])
  expect(await save(workspace('Again', library('A')))).toMatchObject({ success: false })
})

test.each(['{ "name": "x" }', '[{ "name": "x" }]', 'x'])(
  'a folder with the file.json "%s" of another program gets a library of its own',
  async (content) => {
    writeFileSync(join(place.sources, 'file.json'), content)
    await save(workspace('New', place.sources))
    expect(stored().at(-1)?.path).toBe(join(place.sources, 'New.library'))
    expect(readdirSync(place.sources)).toEqual(['New.library', 'file.json'])
  },
)

test('deleting the last workspace brings the default one back', async () => {
  writeWorkspaces({ A: library('A') })
  rmSync(place.library, { recursive: true })
  expect(await remove(workspace('A', library('A'), true))).toMatchObject([
    { name: 'SIVU AI', path: place.library, isCurrent: true },
  ])
  expect(existsSync(place.library)).toBe(true)
})

test('a library that is made anew in the place of a deleted one is empty, not missing', async () => {
  const [current] = await getAll()
  await save({ ...(current as WorkspaceRecord), isCurrent: true })
  await ask('file.getData')
  await ask('file.updateData', [])
  await remove(stored()[0] as WorkspaceRecord)
  expect(await ask('file.getData')).toEqual([])
  await ask('file.updateData', [])
})

test('a workspace with a file in use stays listed until all of it can be deleted', async () => {
  writeWorkspaces({ A: library('A'), B: library('B') })
  mkdirSync(join(library('B'), 'pdf'))
  for (const name of ['file.json', 'tags.json']) writeFileSync(join(library('B'), name), '[]')
  await noteUsedLibrary(library('B'))
  const { ledger } = stateFiles(library('B'), 'server')
  mkdirSync(dirname(ledger), { recursive: true })
  for (const path of [ledger, join(library('B'), 'pdf/a.pdf')]) writeFileSync(path, '')

  disk.busyFile = join(library('B'), 'pdf/a.pdf')
  expect(await remove(workspace('B', library('B')))).toBe(false)
  expect(names(await getAll())).toBe('A* B')
  expect(existsSync(ledger)).toBe(false) // A sync would delete the missing documents on the server.

  disk.busyFile = ''
  expect(names(await remove(workspace('B', library('B'))))).toBe('A*')
  expect(existsSync(library('B'))).toBe(false)
})

test('a library that is the root of a drive is deleted, although its folder stays', async () => {
  writeWorkspaces({ A: library('A'), B: library('B') })
  writeFileSync(join(library('B'), 'file.json'), '[]')
  await noteUsedLibrary(library('B'))
  disk.busyFile = library('B')
  expect(names(await remove(workspace('B', library('B'))))).toBe('A*')
  expect(readdirSync(library('B'))).toEqual([])
})

test('a library that lies in the deleted one stays', async () => {
  const inner = join(library('A'), 'deep/B.library')
  symlinkSync(place.root, join(place.sources, 'link'))
  writeWorkspaces({ A: library('A'), B: join(place.sources, 'link/A.library/deep/B.library') })
  writeFileSync(join(library('A'), 'file.json'), '[]')
  writeFileSync(join(inner, 'file.json'), '[]')
  expect(names(await remove(workspace('A', library('A'), true)))).toBe('B*')
  expect(readdirSync(library('A'))).toEqual(['deep'])
  expect(existsSync(join(inner, 'file.json'))).toBe(true)
})

test('only the folder of the very workspace is deleted, and never a vital one', async () => {
  writeWorkspaces({ A: library('A'), B: library('B'), wrong: userDataFolder() })
  const before = stored()
  const wrong = [
    workspace('A', library('B')),
    workspace('unknown', place.sources),
    workspace('', ''),
    workspace('wrong', userDataFolder()),
  ]
  for (const record of wrong) expect(await remove(record)).toBe(false)
  expect(stored()).toEqual(before)
  expect([library('B'), place.sources, userDataFolder()].every((path) => existsSync(path))).toBe(true)
})

test('only the start of the host leaves a library that is out of reach', async () => {
  writeWorkspaces({ A: library('A'), B: library('B'), C: library('C') })
  rmSync(library('A'), { recursive: true })
  expect(names(await getAll())).toBe('B C')
  expect((await ask('workspace.getCurrentWorkspace')).name).toBe('A')
  await switchFromMissingLibrary()
  expect((await ask('workspace.getCurrentWorkspace')).name).toBe('B')
  expect(names(stored())).toBe('A B* C')
  expect(await ask('workspace.takeStartFallback')).toMatchObject({
    missing: { name: 'A' },
    opened: { name: 'B' },
  })
  expect(await ask('workspace.takeStartFallback')).toBeUndefined()
})

test.each([
  ['/a', '/a', false, false],
  ['/a', '/a', true, true],
  ['/a', '/a/b', false, true],
  ['/a', '/ab', false, false],
  ['/a/b', '/a', false, false],
])('%s holds %s (equal counts: %s): %s', (parent, path, countEqual, answer) =>
  expect(ask('workspace.checkSubFolder', parent, path, countEqual)).resolves.toBe(answer),
)

test('folders stand in a tree; deleting one takes its documents along', async () => {
  const top = await ask('workspace.saveFolder')
  const middle = await ask('workspace.saveFolder', top?.folderId)
  const deep = await ask('workspace.saveFolder', middle?.folderId)
  const other = await ask('workspace.saveFolder', 'never there')
  expect(deep).toMatchObject({ level: 2, pid: middle?.folderId, name: '', worspacePath: place.library })
  expect(await ask('workspace.getFolderData')).toEqual([other, deep, middle, top])
  const documents = [deep, other, undefined].map((folder, i) => ({
    fileId: `${i}`,
    name: '',
    classify: 'pdf',
    path: `/pdf/${i}/${i}.pdf`,
    folderId: folder?.folderId ?? '',
  })) as LibraryFileRecord[]
  await ask('file.updateData', documents)
  for (const { path } of documents) {
    mkdirSync(join(place.library, path, '..'), { recursive: true })
    writeFileSync(join(place.library, path), 'text')
  }

  for (const id of ['', undefined as never]) {
    expect(await ask('workspace.deleteFolder', id)).toEqual({
      succuss: false,
      message: 'folder not exist',
    })
  }
  // Both lists must be stored before the first file is deleted, or a crash could leave a document in a folder that is
  // gone.
  const listsAtDeletion: unknown[] = []
  const watcher = watch(join(place.library, 'pdf'), () => {
    const lists = ['folder.json', 'file.json'].map((name) => readFileSync(join(place.library, name), 'utf8'))
    listsAtDeletion.push(lists.map((list) => JSON.parse(list)))
  })
  const answer = await ask('workspace.deleteFolder', top?.folderId ?? '')
  await expect.poll(() => listsAtDeletion[0]).toEqual([[other], documents.slice(1)])
  watcher.close()
  expect(answer).toEqual({
    succuss: true,
    folderData: [other],
    ids: [top, middle, deep].map((folder) => folder?.folderId),
  })
  expect(await ask('file.getData')).toEqual(documents.slice(1))
  expect(readdirSync(join(place.library, 'pdf'))).toEqual(['1', '2'])
})

test('a tree that leads in a circle can be deleted', async () => {
  const circle = [
    { folderId: 'a', pid: 'b' },
    { folderId: 'b', pid: 'a' },
  ]
  writeFileSync(join(place.library, 'folder.json'), JSON.stringify(circle))
  expect(await ask('workspace.deleteFolder', 'a')).toMatchObject({ folderData: [] })
})

test('a folder on disk is renamed within the folder around it', async () => {
  const rename = (path: string, name: string) => ask('workspace.renameFolder', path, name)
  for (const name of ['a', 'taken']) mkdirSync(join(place.sources, name))
  expect(await rename(join(place.sources, 'a'), 'b')).toBe(join(place.sources, 'b'))
  await expect(rename(join(place.sources, 'b'), 'taken')).rejects.toThrow('exists already')
  expect(readdirSync(place.sources)).toEqual(['b', 'taken'])
})

test('files of a chat are marked unless they were attached on this computer', async () => {
  writeWorkspaces({ A: library('A') })
  const file = (path: string) => ({ fileId: path, fileName: 'x', path })
  const chats = [
    { chatId: 'c', chatMessages: [{ role: 'user', contextFiles: [file('/key'), file('/mine')] }] },
  ]
  const stored = join(library('A'), 'conversations.json')
  writeFileSync(stored, JSON.stringify(chats))
  await ask('file.rememberOutsideFiles', ['/mine'])
  const given = await ask('conversation.getGlobalConversations')
  expect(given).toMatchObject([
    { chatMessages: [{ contextFiles: [{ ...file('/key'), isOnOtherComputer: true }, file('/mine')] }] },
  ])
  // The computer on which the file was attached still finds it.
  await ask('conversation.saveGlobalConversations', given)
  expect(JSON.parse(readFileSync(stored, 'utf8'))).toEqual(chats)
})
