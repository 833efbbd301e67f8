import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { userDataFolder } from '../../host'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'

const place = temporaryLibrary()

test('files are read as text, as bytes or as JSON, from a library or where the user has chosen them', async () => {
  const other = join(place.root, 'Other.library')
  writeWorkspaces({ current: place.library, other })
  const outside = join(place.sources, 'a.txt')
  for (const path of [join(place.library, 'a.txt'), join(other, 'b.txt'), outside]) writeFileSync(path, '"é"')

  await expect(ask('file.readFile', outside, null, true)).rejects.toMatchObject({ code: 'fileNotChosen' })
  expect(await ask('file.readDocx', { path: outside })).toBeNull()
  await ask('file.rememberOutsideFiles', [outside])
  expect(await ask('file.readFile', '/a.txt', 'utf8')).toBe('"é"')
  expect(await ask('file.readFile', outside, null, true)).toEqual(Buffer.from('"é"'))
  expect(await ask('file.readFileUint8', '/b.txt', false, 'other')).toEqual(Buffer.from('"é"'))
  expect(await ask('file.readTxt', '/a.txt')).toBe('é')
  for (const path of [outside, '/a.txt', join(place.library, 'a.txt')])
    expect(await ask('file.readDocx', { path })).toEqual(Buffer.from('"é"'))
  expect(await ask('file.fileExist', { path: '/b.txt', workspaceId: 'other' })).toBe(true)
  expect(await ask('file.fileExist', { path: '/a.txt', workspaceId: 'unlisted' })).toBe(false)
  expect(await ask('read-file-documents', [{ path: '/a.txt' }, { path: outside }])).toEqual(['"é"', '"é"'])

  for (const path of ['', '/never.txt', '/../sources/a.txt']) {
    expect(await ask('file.readFile', path, 'utf8')).toBeNull()
    expect(await ask('file.readTxt', path)).toBeNull()
    expect(await ask('file.readDocx', { path })).toBeNull()
    expect(await ask('file.fileExist', { path })).toBe(false)
  }
  writeFileSync(join(place.library, 'a.txt'), 'plain')
  await expect(ask('file.readTxt', '/a.txt')).rejects.toThrow(SyntaxError)
})

test('a text or a document is replaced by what the page sends', async () => {
  const path = join(place.library, 'a.txt')
  expect(await ask('file.updateTxt', '/a.txt', 'text')).toBe(path)
  await ask('file.updatePDFFile', Buffer.from('bytes'), '/a.txt')
  expect(await ask('file.readFile', '/a.txt', 'utf8')).toBe('bytes')
})

test('folders anywhere can be deleted, but none that is vital or holds one that is', async () => {
  const folder = join(place.sources, 'a/b')
  expect(await ask('file.ensureDir', folder)).toBe(true)
  await ask('file.deleteFolder', dirname(folder))
  await ask('file.deleteFolder', folder)
  expect(existsSync(dirname(folder))).toBe(false)

  const library = join(place.root, 'deep/A.library')
  writeWorkspaces({ A: library })
  mkdirSync(join(userDataFolder(), 'SivuData'), { recursive: true })
  const vital = ['/', homedir(), dirname(homedir()), userDataFolder(), join(userDataFolder(), 'SivuData')]
  for (const path of [...vital, library, dirname(library), `${library}/../A.library`]) {
    await expect(ask('file.deleteFolder', path)).rejects.toThrow('Refused')
  }
  expect(existsSync(library)).toBe(true)
})
