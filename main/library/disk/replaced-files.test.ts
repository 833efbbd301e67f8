/*
 * Writes old versions through `ReplacedFiles` into the default library, then checks the disk:
 * which folders outlive the expiry run, and which names an exported archive contains.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { defaultLibraryPath, resolveUserDataPath } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { zipFolder } from '../export/zip-folder'
import { ReplacedFiles, removeExpiredReplaced } from './replaced-files'

ownUserData()
const DAY_MS = 24 * 60 * 60 * 1000

test('every version is kept under its relative path for 30 days', async () => {
  const library = defaultLibraryPath()
  const folder = join(library, '.replaced')
  await new ReplacedFiles(library, Date.now() - 31 * DAY_MS).keep('pdf/a/notes.json', 'expired')
  const recent = new ReplacedFiles(library, Date.now() - 29 * DAY_MS)
  await recent.keep('pdf/a/notes.json', 'local')
  // Same path and start time as the line before, so this version goes into the folder named one
  // millisecond later.
  await recent.keep('pdf/a/notes.json', 'remote')
  await expect(recent.keep('../../file.json', '')).rejects.toThrow('no path inside')
  // This name yields NaN as its time, and NaN is never greater than the limit, so the folder
  // stays.
  mkdirSync(join(folder, 'mine 1'))

  await removeExpiredReplaced(library)
  // ISO times sort chronologically, and digits come before "mine 1".
  const [first = '', second = '', ...others] = readdirSync(folder).sort()
  const read = (name: string) => readFileSync(join(folder, name, 'pdf/a/notes.json'), 'utf8')
  expect([read(first), read(second), ...others]).toEqual(['local', 'remote', 'mine 1'])
})

test('replaced files are not exported', async () => {
  const [library, archive] = [defaultLibraryPath(), resolveUserDataPath('export.zip')]
  await new ReplacedFiles(library).keep('old.md', 'old')
  writeFileSync(join(library, 'new.md'), 'new')
  await zipFolder(library, archive)
  // A zip stores entry names uncompressed, and more than once, hence the set.
  expect(new Set(readFileSync(archive, 'latin1').match(/(old|new)\.md/g))).toEqual(new Set(['new.md']))
})
