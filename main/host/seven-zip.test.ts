/*
 * Runs the 7-Zip program on small archives in a temporary folder and checks what arrives on the
 * disk, what is reported and how failures surface. The parsers of its output get fixed texts
 * instead, so their edge cases don't depend on the program. Each test has a new folder, which is
 * removed afterwards with all that was packed and unpacked there.
 */
import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { exportLogs } from './diagnostics/export-logs'
import { appLogger } from './diagnostics/logger'
import {
  packWith7z,
  parse7ZipList,
  parse7ZipProgress,
  run7Zip,
  sevenZipPath,
  type UnzipProgress,
  unzipWith7z,
} from './seven-zip'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'sivu-7z-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('what was packed comes out again, whatever the names are', async () => {
  // 7-Zip would take a relative path with this leading "-" for a switch. `packWith7z` makes the
  // path absolute, so the dash is no longer in front.
  const source = join(folder, '-目录')
  mkdirSync(join(source, '空'), { recursive: true })
  writeFileSync(join(source, '@a b.txt'), 'text')
  const archive = join(folder, '@*.zip')
  writeFileSync(join(folder, '@b.zip'), 'no archive')
  await packWith7z(source, archive)

  const entries = await run7Zip(sevenZipPath, ['l', '-slt', '-spd', archive])
  expect(entries?.map(({ name }) => name).sort()).toEqual(['-目录', '-目录/@a b.txt', '-目录/空'])
  expect(entries?.find(({ size }) => size === '4')).toMatchObject({ crc: '3B8BA7C7', encrypted: '-' })

  await unzipWith7z(archive, join(folder, 'out'))
  expect(readFileSync(join(folder, 'out', '-目录', '@a b.txt'), 'utf8')).toBe('text')
})

test('long work reports its progress', async () => {
  const source = join(folder, 'many')
  mkdirSync(source)
  // Random bytes can hardly be compressed, so 7-Zip has some 20 MB to work through and time to
  // print its progress.
  for (let i = 0; i < 4; i++) writeFileSync(join(source, `${i}`), randomBytes(5_000_000))
  const slowToUnpack = ['-mx=1', '-m0=BZip2']
  await run7Zip(sevenZipPath, ['a', ...slowToUnpack, join(folder, 'many.7z'), source])

  const reports: UnzipProgress[] = []
  await unzipWith7z(join(folder, 'many.7z'), join(folder, 'out'), (report) => reports.push(report), '-mmt=1')
  expect(reports.length).toBeGreaterThan(0)
  const { current, percent, total } = reports.at(-1) as UnzipProgress
  // With 3 files done at 75 percent the estimate is 300 / 75 = 4. At 0 percent the divisor is 1,
  // which avoids a division by zero.
  expect(total).toBe(Math.round((current * 100) / (percent || 1)))
})

test('an archive that asks for a password fails instead of waiting for it', async () => {
  // `unzipWith7z` logs the error before it throws it again.
  vi.spyOn(console, 'error').mockReturnValueOnce()
  writeFileSync(join(folder, 'a.txt'), 'text')
  const archive = join(folder, 'locked.7z')
  // "-mhe=on" encrypts the names as well, so 7-Zip needs the password even to list the archive.
  execFileSync(sevenZipPath, ['a', '-psecret', '-mhe=on', archive, join(folder, 'a.txt')])
  await expect(unzipWith7z(archive, join(folder, 'out'))).rejects.toThrow(/^7-zip exited with code \d+\n/)
})

test('an entry that names a place outside stays inside', async () => {
  writeFileSync(join(folder, 'abcdefgh'), 'text')
  const archive = join(folder, 'hostile.zip')
  await packWith7z(join(folder, 'abcdefgh'), archive)
  // Both names have eight characters, so the lengths and offsets stored in the zip file stay
  // right. Latin-1 maps each byte to one character and back, which leaves the other bytes as they
  // were.
  const hostile = readFileSync(archive, 'latin1').replaceAll('abcdefgh', '../defgh')
  writeFileSync(archive, hostile, 'latin1')

  mkdirSync(join(folder, 'out'))
  // 7-Zip may refuse the entry or unpack it under another name. Both are fine, as long as nothing
  // appears beside "out".
  await unzipWith7z(archive, join(folder, 'out')).catch(() => {})
  expect(existsSync(join(folder, 'defgh'))).toBe(false)
})

test('a missing program, or one that was ended, is a failure', async () => {
  await expect(run7Zip(join(folder, 'none'), ['l'])).rejects.toThrow('ENOENT')
  // A process ended by a signal has no exit code, so `run7Zip` puts the signal's name into the
  // message instead.
  const ended = run7Zip(process.execPath, ['-e', 'process.kill(process.pid, "SIGKILL")'])
  await expect(ended).rejects.toThrow(/^7-zip exited with code/)
})

test.each([
  [' 45% 12 - a.txt', { progress: 45, index: 12 }],
  ['  0%', { progress: -1, index: -1 }],
  ['Everything is Ok', { progress: -1, index: -1 }],
])('progress of %j', (text, progress) => expect(parse7ZipProgress(text)).toEqual(progress))

test('the technical listing gives an entry for each block that says something about one', () => {
  // The first block has Windows line ends and a name that contains the separator " = ". The second
  // has no known key, so its empty entry is dropped. In the third, two spaces split the time into
  // three parts, and `parseTime` then returns neither date nor time.
  const listing = [
    'Path = a = b.txt\r\nModified = 2024-01-02 10:20:30\r\nFolder = -',
    'Comment = nothing known',
    'Path = c\nModified = 2024-01-02  10:20:30',
  ]
  expect(parse7ZipList(listing.join('\n\n'))).toEqual([
    { name: 'a = b.txt', date: '2024-01-02', time: '10:20:30' },
    { name: 'c' },
  ])
  expect(parse7ZipList('')).toEqual([])
})

test('logs are exported to the named file, or into the chosen folder', async () => {
  vi.spyOn(console, 'info').mockReturnValue()
  appLogger.info('started')
  const file = join(folder, 'logs.zip')
  expect(await exportLogs(file)).toBe(file)
  expect((await run7Zip(sevenZipPath, ['l', '-slt', file]))?.length).toBeGreaterThan(1)

  // The dot makes the folder's name look like a file name with an extension, yet the archive has
  // to land inside the folder.
  const chosen = join(folder, 'My.Folder')
  mkdirSync(chosen)
  const archive = await exportLogs(chosen)
  expect(readdirSync(chosen).map((name) => join(chosen, name))).toEqual([archive])
})
