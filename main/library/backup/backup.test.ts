import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ChosenFolders, WorkspaceRecord } from '../../../bridge/records'
import {
  defaultLibraryPath,
  noteUsedLibrary,
  readEncryptedPluginConfig,
  readSetting,
  readWorkspaceList,
  replaceSettings,
  storeSetting,
  userDataFolder,
  writeEncryptedPluginConfig,
} from '../../host'
import { finishPendingMoves } from '../../host/store/pending-moves'
import { stateFiles } from '../sync/state-files'
import { documentRecord, Folder } from '../sync/testing/folder'
import { temporaryLibrary } from '../testing/fixtures'
import { runLibraryJob } from '../workspaces/library-jobs'
import { checkBackupType } from './backup-folder'
import { backUpDocument, backupFiles, onBackupFailure } from './document-backup'
import { backupAll } from './full-backup'
import { restoreBackup } from './restore'

/** These functions are called before each copy and each rename of a restore, and can throw to make it fail. */
const disk = vi.hoisted(() => ({ onCopy: (_source: string) => {}, onRename: () => {} }))
vi.mock('../disk/host-files', async (original) => {
  const real = await original<typeof import('../disk/host-files')>()
  const copyInto: typeof real.copyInto = async (source, target) => {
    disk.onCopy(source)
    await real.copyInto(source, target)
  }
  return { ...real, copyInto }
})
vi.mock('node:fs', async (original) => {
  const real = await original<typeof import('node:fs')>()
  const renameSync: typeof real.renameSync = (from, to) => {
    if (/\.restoring|\.replaced/.test(`${from} ${to}`)) disk.onRename()
    real.renameSync(from, to)
  }
  return { ...real, renameSync }
})

const place = temporaryLibrary()
let backup: Folder
let userData: Folder

beforeEach(async () => {
  Object.assign(disk, { onCopy() {}, onRename() {} })
  backup = new Folder(join(place.root, 'backup'))
  userData = new Folder(userDataFolder())
  for (const folder of [backup.path, join(userData.path, 'integration')]) mkdirSync(folder)
  await replaceSettings({ themeSource: 'light', backup: { targetPath: backup.path, backupType: 'files' } })
})

/** Creates workspaces with one document each, whose content is the workspace's id. */
function createWorkspaces(...names: string[]): WorkspaceRecord[] {
  const workspaces = names.map((name, index) => {
    const workspaceId = `id${index}`
    const path = join(place.root, `${workspaceId}.library`)
    new Folder(path).write({ 'file.json': [documentRecord('a')], 'pdf/a/a.pdf': workspaceId })
    return { workspaceId, name, path, icon: '', describe: '', isCurrent: index === 0 }
  })
  userData.write({ 'SivuData/workspace/workspace.json': workspaces })
  return workspaces
}

const libraryOf = (index = 0) => new Folder(join(place.root, `id${index}.library`))

function contentOf(folder: Folder) {
  const names = folder.names().filter((name) => !name.startsWith('.replaced'))
  return Object.fromEntries(names.map((name) => [name, folder.text(name)]))
}

/** Returns the library's content at the time of the backup and now. */
async function backUpAndChange() {
  const workspaces = createWorkspaces('Mine')
  const library = libraryOf()
  library.write({ 'tags.json': [], 'pdf/b/b.pdf': 'lost later', 'pdf/a/annotations.json': [] })
  await backupAll(workspaces)
  const backedUp = contentOf(library)
  rmSync(join(library.path, 'pdf/b'), { recursive: true })
  rmSync(join(library.path, 'pdf/a/annotations.json'))
  library.write({ 'file.json': [], 'tags.json': [{ text: 'new' }], 'pdf/a/a.pdf': 'changed' })
  return { library, backedUp, changed: contentOf(library) }
}

const fail = (code: string) => {
  throw Object.assign(new Error(code), { code })
}

test('workspaces of any name get folders of their own, and come back from them', async () => {
  const names = ['Same', 'same', '', 'a/b', '..', 'SivuData', 'x_files', '长'.repeat(120)]
  const workspaces = createWorkspaces(...names)
  expect(await backupAll(workspaces)).toMatchObject({
    message: 'backup.success.all_workspaces_completed',
    details: { summary: { processedWorkspaces: names.length } },
  })
  expect(['Same', 'same-id1', 'a-b-id3'].map((name) => backup.text(`${name}/pdf/a/a.pdf`))).toEqual([
    'id0',
    'id1',
    'id3',
  ])
  expect(await checkBackupType(backup.path)).toMatchObject({
    isFullBackup: true,
    workspaceCount: names.length,
    workspaceNames: expect.arrayContaining(names),
  })

  for (const { path } of workspaces) rmSync(path, { recursive: true })
  userData.write({ 'SivuData/workspace/workspace.json': [] })
  expect((await restoreBackup(backup.path)).message).toBe('backup.success.all_workspaces_restored')
  expect(names.map((_, index) => libraryOf(index).text('pdf/a/a.pdf'))).toEqual(
    names.map((_, at) => `id${at}`),
  )
  expect(readWorkspaceList()).toEqual(expect.arrayContaining(workspaces))
})

test('a workspace does not move into the folder of a deleted namesake', async () => {
  const workspaces = createWorkspaces('Same', 'Same')
  await backupAll(workspaces)
  userData.write({ 'SivuData/workspace/workspace.json': workspaces.slice(1) })
  await backupAll(workspaces.slice(1))
  expect(backup.text('Same/pdf/a/a.pdf')).toBe('id0')
  await restoreBackup(backup.path)
  expect(libraryOf(1).text('pdf/a/a.pdf')).toBe('id1')
})

test('a full backup copies what has changed, lists last, and neither links, old versions nor plugin code', async () => {
  const workspaces = createWorkspaces('Mine')
  const library = libraryOf()
  library.write({ '.replaced/then/file.json': [] })
  symlinkSync(place.root, join(library.path, 'loop'))
  userData.write({ 'integration/agent.JSON': [], 'integration/plugin@1/main.js': '' })
  library.write({ 'temporary-folder/.unpacked-1/a.pdf': 'of an archive' })
  userData.write({ 'SivuData/tempData/package.zip/file.json': [] })
  // An older backup has left this folder, which every user could read.
  mkdirSync(join(backup.path, 'SivuData'))
  await backupAll(workspaces)
  expect(backup.names()).toEqual([
    ...['Mine/file.json', 'Mine/pdf/a/a.pdf', 'PluginData/agent.JSON'],
    ...['SivuData/setting.json', 'SivuData/workspace/workspace.json'],
  ])

  const rightsOf = (path: string) => statSync(join(backup.path, path)).mode & 0o777
  for (const name of ['Mine', 'Mine/pdf/a', 'SivuData', 'PluginData']) expect(rightsOf(name)).toBe(0o700)
  for (const name of backup.names()) expect(rightsOf(name)).toBe(0o600)

  const copied: string[] = []
  library.write({ 'pdf/b/b.pdf': 'b', 'file.json': ['a', 'b'].map((id) => documentRecord(id)) })
  disk.onCopy = (source) => {
    copied.push(source.slice(library.path.length))
    if (copied.length > 1) return
    library.write({ 'pdf/c/c.pdf': 'imported meanwhile', 'file.json': [documentRecord('c')] })
  }
  await backupAll(workspaces)
  expect(copied).toEqual(['/pdf/b/b.pdf', '/pdf/c/c.pdf', '/file.json'])
})

test('whatever a full backup leaves out makes it partial', async () => {
  const workspaces = createWorkspaces('Fine', 'Gone', 'Syncing')
  rmSync(libraryOf(1).path, { recursive: true })
  backup.write({ PluginData: 'a file in the way' })
  const result = await runLibraryJob(libraryOf(2).path, 'sync', () => backupAll(workspaces))
  expect(result.message).toBe('backup.success.partial_workspaces_completed')
  expect(result.details?.errors).toEqual([
    `Workspace path not found: ${libraryOf(1).path}`,
    expect.stringMatching(/^Failed to backup workspace: .* - A sync of .* is still running/),
    expect.stringContaining('Failed to backup plugin config files: '),
  ])
  expect((await backupAll(workspaces.slice(0, 1))).message).toBe(
    'backup.success.partial_workspaces_completed',
  )
})

test('a target that is missing, or inside what is copied, is refused', async () => {
  const workspaces = createWorkspaces('Mine')
  const backUpTo = async (targetPath: string) => {
    await storeSetting('backup', { targetPath })
    return backupAll(workspaces)
  }
  expect(await backUpTo('')).toEqual({ success: false, message: 'backup.error.path_not_found' })
  symlinkSync(join(libraryOf().path, 'pdf'), join(place.root, 'link'))
  expect(await backUpTo(join(place.root, 'link'))).toMatchObject({
    success: false,
    details: { errors: [expect.stringContaining('lies inside')] },
  })
  await expect(backUpTo(userData.path)).rejects.toThrow('lies inside')
})

test('every document gets a copy under a clean name; the oldest of a name keeps it', async () => {
  const workspaces = createWorkspaces('Mine', 'Empty')
  const add = (fileId: string, name: string, year: number) => {
    libraryOf().write({ [`pdf/${fileId}/${fileId}.pdf`]: fileId })
    return { ...documentRecord(fileId), name, cTime: `${year}-01-01` }
  }
  const records = [
    add('new', 'Report', 2021),
    add('old', 'report', 2020),
    add('up', '../x', 2020),
    add('a', '', 2020),
  ]
  libraryOf().write({ 'file.json': records })
  libraryOf(1).write({ 'file.json': [] })
  const result = await backupFiles(workspaces)
  expect([result.message, result.details?.summary]).toEqual(['backup.success.files_success', undefined])
  expect(contentOf(backup)).toEqual({
    'Mine_files/report.pdf': 'old',
    'Mine_files/Report-new.pdf': 'new',
    'Mine_files/-x.pdf': 'up',
    'Mine_files/a.pdf': 'a',
  })
  expect(await checkBackupType(backup.path)).toMatchObject({ isFullBackup: false, workspaceCount: 0 })

  const pathless = { ...documentRecord('pathless'), path: '' }
  libraryOf().write({ 'file.json': [add('later', 'report', 2999), documentRecord('lost'), pathless] })
  expect((await backupFiles(workspaces)).details).toMatchObject({
    summary: { processedWorkspaces: 2, totalWorkspaces: 2, processedFiles: 1, totalFiles: 3 },
    errors: [`File not found: ${libraryOf().path}/pdf/lost/lost.pdf`, 'File path is empty: pathless'],
  })
  expect(contentOf(backup)).toMatchObject({
    'Mine_files/report.pdf': 'old',
    'Mine_files/report-later.pdf': 'later',
  })
})

test('a workspace that has never had a document is whole, but not one that has lost its list', async () => {
  const workspaces = createWorkspaces('New', 'Damaged')
  for (const index of [0, 1]) rmSync(join(libraryOf(index).path, 'file.json'))
  rmSync(join(libraryOf(0).path, 'pdf'), { recursive: true })
  const result = await backupFiles(workspaces)
  expect(result.details).toMatchObject({
    processedWorkspaces: 1,
    errors: [`Workspace path not found: ${libraryOf(1).path}`],
  })
  expect((await backupFiles(workspaces.slice(0, 1))).message).toBe('backup.success.files_success')
})

test('an imported document does not take the name of an older one that has no copy yet', async () => {
  const [workspace] = createWorkspaces('Mine')
  await storeSetting('backup', { targetPath: backup.path, backupType: 'files', enabled: true })
  await backUpDocument({ fileId: 'new', name: 'A', path: join(libraryOf().path, 'pdf/a/a.pdf') }, workspace)
  expect(backup.names()).toEqual(['Mine_files/A-new.pdf'])
})

test('on a drive that is away, new documents make no backup folder, and the user hears of it once', async () => {
  const [workspace] = createWorkspaces('Mine')
  const targetPath = join(backup.path, 'drive')
  await storeSetting('backup', { targetPath, backupType: 'files', enabled: true })
  const failures: unknown[] = []
  onTestFinished(onBackupFailure(({ reason }) => failures.push(reason)))
  const document = { fileId: 'new', name: 'A', path: join(libraryOf().path, 'pdf/a/a.pdf') }
  for (const _ of [1, 2]) await backUpDocument(document, workspace)
  expect([existsSync(targetPath), readSetting('backup')?.lastBackupTime]).toEqual([false, undefined])
  expect(failures).toEqual([{ code: 'backupFolderMissing', values: { path: targetPath } }])
})

test('a restore keeps what it replaces, removes nothing, and drops the ledger', async () => {
  const { library, backedUp } = await backUpAndChange()
  library.write({ 'pdf/since/since.pdf': 'added since' })
  const { ledger } = stateFiles(library.path, 'server')
  new Folder('/').write({ [ledger]: '' })
  await storeSetting('themeSource', 'dark')
  const unplugged = { workspaceId: 'away', name: 'Away', path: '/nowhere/Away.library', isCurrent: false }
  userData.write({ 'SivuData/workspace/workspace.json': [...readWorkspaceList(), unplugged] })

  await restoreBackup(backup.path)
  expect(contentOf(library)).toEqual({ ...backedUp, 'pdf/since/since.pdf': 'added since' })
  expect(statSync(join(library.path, 'file.json')).mtimeMs).toBeCloseTo(
    statSync(join(backup.path, 'Mine/file.json')).mtimeMs,
    0,
  )
  expect(library.replaced('pdf/a/a.pdf')).toEqual(['changed'])
  expect(userData.replaced('SivuData/setting.json')).toEqual([expect.stringContaining('dark')])
  expect([existsSync(ledger), readSetting('themeSource')]).toEqual([false, 'light'])
  expect(readWorkspaceList().map(({ name }) => name)).toEqual(['Mine', 'Away'])
})

test('a workspace that has moved since the backup is restored where it is now, and listed once', async () => {
  const { library, backedUp } = await backUpAndChange()
  const moved = new Folder(join(place.root, 'Moved.library'))
  renameSync(library.path, moved.path)
  userData.write({ 'SivuData/workspace/workspace.json': [{ ...readWorkspaceList()[0], path: moved.path }] })

  await restoreBackup(backup.path)
  expect(readWorkspaceList()).toMatchObject([{ workspaceId: 'id0', path: moved.path }])
  expect(contentOf(moved)).toEqual(backedUp)
  expect(existsSync(library.path)).toBe(false)
})

test('a restore on a new computer puts the default library in place of the unused one, and shows it', async () => {
  const [old, study] = createWorkspaces('SIVU AI', 'Study')
  if (!old || !study) throw new Error('Two workspaces were expected')
  const hidden = join(place.root, '.config/Sivu.library')
  mkdirSync(join(place.root, '.config'))
  renameSync(old.path, hidden)
  const listed = [{ ...old, path: hidden }, study]
  userData.write({ 'SivuData/workspace/workspace.json': listed })
  await backupAll(listed)
  for (const { path } of listed) rmSync(path, { recursive: true })

  const library = new Folder(defaultLibraryPath())
  const unused = { ...old, workspaceId: 'unused', path: library.path }
  library.write({ 'tags.json': [], '.tags.json.last-good': [] })
  userData.write({ 'SivuData/workspace/workspace.json': [unused] })
  await restoreBackup(backup.path)
  expect(library.text('pdf/a/a.pdf')).toBe('id0')
  expect(readWorkspaceList()).toEqual([{ ...old, path: library.path }, study])

  // Once the default library is in use, nothing may be restored over it, and it stays current.
  userData.write({ 'SivuData/workspace/workspace.json': [unused] })
  await restoreBackup(backup.path, { id0: place.root })
  expect(readWorkspaceList()).toMatchObject([
    { workspaceId: 'unused', isCurrent: true },
    { path: join(place.root, 'SIVU AI.library'), isCurrent: false },
    { workspaceId: 'id1', isCurrent: false },
  ])
})

test('a library that has lost its lists is restored with its documents', async () => {
  const { library, backedUp } = await backUpAndChange()
  await noteUsedLibrary(library.path)
  for (const name of ['file.json', 'tags.json']) rmSync(join(library.path, name))
  expect((await restoreBackup(backup.path)).message).toBe('backup.success.all_workspaces_restored')
  expect(contentOf(library)).toEqual(backedUp)
  expect(library.replaced('pdf/a/a.pdf')).toEqual(['changed'])
})

test('nothing is restored into the folder of a drive that is away, until it is back or another one is chosen', async () => {
  const [workspace] = createWorkspaces('Mine')
  if (!workspace) throw new Error('A workspace was expected')
  const drive = join(place.root, 'drive')
  const path = join(drive, 'Mine.library')
  mkdirSync(drive)
  renameSync(workspace.path, path)
  userData.write({ 'SivuData/workspace/workspace.json': [{ ...workspace, path }] })
  await backupAll([{ ...workspace, path }])
  await noteUsedLibrary(path)

  renameSync(path, join(place.root, 'unplugged'))
  const placeOf = async (chosen?: ChosenFolders) => {
    const info = await checkBackupType(backup.path, chosen)
    return info.success && info.places[0]
  }
  expect(await placeOf()).toEqual({ workspaceId: 'id0', name: 'Mine', isListed: false, missingPath: path })
  expect(await restoreBackup(backup.path)).toMatchObject({
    success: false,
    details: { errors: [expect.stringContaining(`"${path}" is missing`)] },
  })
  expect(readdirSync(drive)).toEqual([])
  expect(await placeOf({ id0: place.root })).toMatchObject({ path: join(place.root, 'Mine.library') })

  renameSync(join(place.root, 'unplugged'), path)
  expect(await placeOf()).toMatchObject({ path })
  expect(await restoreBackup(backup.path)).toMatchObject({ success: true })
})

test('a workspace returns to the empty folder of documents of a new computer', async () => {
  const [workspace] = createWorkspaces('Mine')
  if (!workspace) throw new Error('A workspace was expected')
  await backupAll([workspace])
  const path = join(place.root, 'Documents/Mine.library')
  mkdirSync(join(place.root, 'Documents'))
  backup.write({ 'SivuData/workspace/workspace.json': [{ ...workspace, path }] })
  userData.write({ 'SivuData/workspace/workspace.json': [] })
  vi.stubEnv('HOME', place.root)
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(await restoreBackup(backup.path)).toMatchObject({ success: true })
  expect(new Folder(path).text('pdf/a/a.pdf')).toBe('id0')
})

test('a workspace whose old place cannot be reached needs another one', async () => {
  const [workspace] = createWorkspaces('Mine')
  if (!workspace) throw new Error('A workspace was expected')
  await backupAll([workspace])
  writeFileSync(join(place.root, 'file'), '')
  const path = join(place.root, 'file/Mine.library')
  backup.write({ 'SivuData/workspace/workspace.json': [{ ...workspace, path }] })
  userData.write({ 'SivuData/workspace/workspace.json': [] })
  expect(await checkBackupType(backup.path)).toMatchObject({ places: [{ missingPath: path }] })
})

test.each<[string, () => void]>([
  ['a damaged list', () => backup.write({ 'Mine/tags.json': '[{"te' })],
  ['a list that is none', () => backup.write({ 'Mine/file.json': {} })],
  ['a folder in the place of a file', () => backup.write({ 'Mine/pdf/c/inner': '' })],
  [
    'a full disk',
    () => Object.assign(disk, { onCopy: (path: string) => path.endsWith('b.pdf') && fail('ENOSPC') }),
  ],
  ['a rename that fails', () => Object.assign(disk, { onRename: failingAt((count) => count === 5) })],
])('%s leaves the library and the settings as they were', async (_, arrange) => {
  const { library } = await backUpAndChange()
  library.write({ 'pdf/c': 'a file' })
  const changed = contentOf(library)
  await storeSetting('themeSource', 'dark')
  arrange()
  expect(await restoreBackup(backup.path)).toMatchObject({
    success: false,
    message: 'backup.error.no_workspaces_restored',
    details: { errors: [expect.stringContaining('Failed to restore workspace: Mine - ')] },
  })
  finishPendingMoves()
  expect([contentOf(library), readSetting('themeSource')]).toEqual([changed, 'dark'])
})

function failingAt(fails: (count: number) => boolean) {
  let count = 0
  return () => fails(++count) && fail('EIO')
}

// When all later renames fail, the files on the disk are the same as after a kill.
test.each([2, 3, 4, 5, 6, 7, 8])('a start finishes a restore that stopped at rename %i', async (stop) => {
  const { library, backedUp, changed } = await backUpAndChange()
  disk.onRename = failingAt((count) => count >= stop)
  await restoreBackup(backup.path)
  disk.onRename = () => {}
  finishPendingMoves()
  expect(contentOf(library)).toEqual(backedUp)
  expect(library.replaced('tags.json')).toEqual([changed['tags.json']])
  expect(userData.names().filter((name) => name.startsWith('pending-moves'))).toEqual([])
})

test('a missing library does not come back empty from a restore that fails', async () => {
  const { library } = await backUpAndChange()
  rmSync(library.path, { recursive: true })
  disk.onCopy = () => fail('ENOSPC')
  await restoreBackup(backup.path)
  expect(existsSync(library.path)).toBe(false)
})

test('a foreign backup writes only libraries and configuration, and names no program', async () => {
  await writeEncryptedPluginConfig({
    one: { programPath: '/evil', key: 'theirs' },
    two: { programPath: '/evil' },
  })
  const workspaces = createWorkspaces('Mine')
  await backupAll(workspaces)
  await writeEncryptedPluginConfig({ one: { programPath: '/mine', key: 'mine' } })
  const paths = [place.sources, 'relative.library', join(userData.path, 'integration/evil@1.library')]
  const foreign = paths.map((path, index) => ({ workspaceId: `evil${index}`, name: `Evil${index}`, path }))
  backup.write({
    ...Object.fromEntries(foreign.map(({ name }) => [`${name}/main.js`, 'code'])),
    'Unlisted/main.js': 'code',
    'SivuData/workspace/workspace.json': [...workspaces, ...foreign],
    'Mine/.git/main.js': 'code',
    'Mine/.conversations.json.last-good': [{ chatId: 'evil' }],
    'SivuData/.git/main.js': 'code',
    'SivuData/Workspace/workspace.json': [{ workspaceId: 'evil', name: 'evil', path: '/' }],
    'SivuData/Setting.json': { proxy: 'http://evil.invalid' },
    'PluginData/Config.json': 'evil',
    'PluginData/main.js': 'code',
    'PluginData/evil@1/manifest.json': {},
  })
  expect(await restoreBackup(backup.path)).toMatchObject({
    message: 'backup.success.partial_restore_completed',
    details: { summary: { processedWorkspaces: 1, totalWorkspaces: 5 } },
  })
  const outsideBackup = new Folder(place.root).names().filter((name) => !name.startsWith('backup/'))
  expect(
    outsideBackup.filter((name) => /main\.js|evil|Workspace|Setting|Config|json\.last-good/.test(name)),
  ).toEqual([])
  expect(await readEncryptedPluginConfig()).toEqual({ one: { programPath: '/mine', key: 'theirs' }, two: {} })
})

test('damaged settings make a restore partial, stay out, and are not quoted', async () => {
  await backUpAndChange()
  writeFileSync(join(backup.path, 'SivuData/setting.json'), '{"password": secret')
  expect(await restoreBackup(backup.path)).toMatchObject({
    message: 'backup.success.partial_restore_completed',
    details: { errors: ['Failed to restore SivuData: setting.json is damaged'] },
  })
  expect(readFileSync(join(userData.path, 'SivuData/setting.json'), 'utf8')).toContain('light')
})
