/*
 * Runs the storage functions against real files in a temporary folder that is new for each test,
 * and compares what they return with what then lies on disk. Checks with `toBe` tell an object
 * that is still in memory from an equal one that was parsed again. Some tests change files
 * directly, in content or in time, to stand for other programs and killed hosts. The last ones
 * check which paths can be reached or deleted below a base folder.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { findCachedRecord, readCachedJson } from './cached-json'
import { entryOf, inside, reallyLiesIn, removeInside } from './inside'
import { readJson, replaceFile, replaceShared, updateJson, writeJson } from './json-file'

/**
 * `placeFile` tidies a folder once per process, so the test of old half-written files needs one
 * that no earlier test has written to.
 */
let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'sivu-store-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('many complete lists at once cause one write, and every promise waits for the newest', async () => {
  const path = join(folder, 'list.json')
  let written = 0
  // All 50 calls are made in one turn. The content comes from a function, so that a save which a
  // newer one overtakes never has to build its text.
  const saves = Array.from({ length: 50 }, (_, i) =>
    replaceFile(path, () => {
      written++
      return JSON.stringify(i)
    }),
  )
  // The second save has settled, yet the file holds the content of the fiftieth.
  await saves[1]
  expect(readFileSync(path, 'utf8')).toBe('49')
  await Promise.all(saves)
  expect(written).toBe(1)
  expect(readdirSync(folder)).toEqual(['list.json'])
})

test('changes made side by side are all kept, also between whole writes', async () => {
  const path = join(folder, 'count.json')
  const add = () => updateJson(path, 0, (count) => count + 1)
  // In the order of the calls: 0 + 1 = 1, the whole write makes it 10, and two more additions give
  // 12. If the first addition ran after the write, the result would be 13.
  await Promise.all([add(), writeJson(path, 10), add(), add()])
  expect(await readJson(path, 0)).toBe(12)
})

test('a failed write rejects for its caller and does not stop the next', async () => {
  const path = join(folder, 'later', 'a.json')
  await expect(writeJson(path, 1)).rejects.toThrow('ENOENT')
  mkdirSync(join(folder, 'later'))
  await writeJson(path, 2)
  expect(await readJson(path, 0)).toBe(2)
})

test('a damaged file fails to read and is kept aside before it is replaced', async () => {
  const path = join(folder, 'notes.json')
  writeFileSync(path, '[{"title":"half')
  await expect(readJson(path, [])).rejects.toThrow(`${path} is damaged`)
  // The error names the path in its message and is still a `SyntaxError`, so callers can tell
  // damage from a failed read.
  await expect(readJson(path, [])).rejects.toThrow(SyntaxError)
  await writeJson(path, [])
  const aside = readdirSync(folder).filter((name) => name.startsWith('notes.json.damaged-'))
  expect(aside.map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual(['[{"title":"half'])
})

test('a list that was read is cached until the file changes', async () => {
  const path = join(folder, 'file.json')
  await writeJson(path, [1])
  const first = await readCachedJson<number[]>(path, [], 'id')
  expect(await readCachedJson(path, [], 'id')).toBe(first)
  await updateJson<number[]>(path, [], (list) => [...list, 2])
  expect(await readCachedJson(path, [], 'id')).toEqual([1, 2])
  const { size } = statSync(path)
  // Both texts have five characters, so a comparison of sizes alone would miss this change.
  writeFileSync(path, '[1,3]') // in place and of the same size, as another program would
  expect(statSync(path).size).toBe(size)
  expect(await readCachedJson(path, [], 'id')).toEqual([1, 3])
  utimesSync(path, 1, 1) // as after it was unpacked
  // Even with a time far in the past, two readings in a row must give the same object.
  expect(await readCachedJson(path, [], 'id')).toBe(await readCachedJson(path, [], 'id'))
  rmSync(path)
  expect(await readCachedJson(path, [], 'id')).toEqual([])
})

test('records of a long list that have not changed stay the same in memory', async () => {
  const path = join(folder, 'file.json')
  const list = Array.from({ length: 2000 }, (_, id) => ({ id, name: `A document with the number ${id}` }))
  await writeJson(path, list)
  const before = await readCachedJson<typeof list>(path, [], 'id')
  // These are the records with the ids 0, 1 and 2. The first will be left out of the next list,
  // the second replaced and the third kept.
  const [removed, changed, same] = before
  expect(findCachedRecord({ ...same })).toBe(same)
  const other = { ...changed, name: 'Another name' }
  // The id is known but the name differs, so the given record itself comes back.
  expect(findCachedRecord(other)).toBe(other)

  await writeJson(path, [other, ...before.slice(2)])
  const after = await readCachedJson<typeof list>(path, [], 'id')
  expect(after).toEqual([other, ...before.slice(2)])
  // The third record has moved to index 1 and was read from a new file, but is still the object
  // from the first reading.
  expect(after[1]).toBe(same)
  const old = { ...removed }
  // Id 0 is no longer in the list, so its copy finds no partner.
  expect(findCachedRecord(old)).toBe(old)
})

test('a shared file that is written after the computer slept has the time of the clock', async () => {
  const path = join(folder, 'file.json')
  const timer = vi.spyOn(performance, 'now')
  onTestFinished(() => timer.mockRestore())
  const beforeSleep = performance.now()
  // `Date.now()` goes on unchanged. A file time reckoned from this timer would be 3,600,000 ms
  // off, far beyond the 60,000 allowed below.
  timer.mockReturnValue(beforeSleep - 3_600_000) // The timer has missed an hour.
  await replaceShared(path, async () => ({ content: ['[]'], onWritten() {} }))
  expect(Math.abs(statSync(path).mtimeMs - Date.now())).toBeLessThan(60_000)
})

test('old half-written files of a killed host are removed, but not new ones, which may still be written', async () => {
  const [old, young] = ['.file.json.0123456789ab.tmp', '.file.json.ba9876543210.tmp']
  for (const name of [old, young, '.notes.tmp']) writeFileSync(join(folder, name), '')
  // `.notes.tmp` is just as old, but lacks the twelve hex digits of a temporary name, so it must
  // stay.
  for (const name of [old, '.notes.tmp']) utimesSync(join(folder, name), 1, 1)
  await writeJson(join(folder, 'file.json'), [])
  expect(readdirSync(folder).sort()).toEqual([young, '.notes.tmp', 'file.json'].sort())
})

// A leading slash counts from the base, and `..name` is an ordinary name. `a/..` leads to the base
// itself, which doesn't count as inside.
test.each([
  ['/pdf/a/a.pdf', true],
  ['pdf/../b', true],
  ['..name', true],
  ['', false],
  ['.', false],
  ['a/..', false],
  ['/../../etc/passwd', false],
  ['a\0b', false],
])('%j lies inside: %s', (path, isInside) => expect(inside('/lib', path) !== undefined).toBe(isInside))

// Stricter than `inside`: `a/b` would lie below the base, but an entry must be a single name.
test.each(['', '.', '..', 'a/b', '/a', 'a/', '../a', 'a\0'])('%j is no name of an entry', (name) =>
  expect(() => entryOf('/lib', name)).toThrow('is no name'),
)

test('deletes only below the base', async () => {
  mkdirSync(join(folder, 'lib', 'note', 'n1'), { recursive: true })
  for (const path of ['', '.', '..', '../lib']) {
    await expect(removeInside(join(folder, 'lib'), path)).rejects.toThrow('Refused')
  }
  await removeInside(join(folder, 'lib'), 'note/n1')
  // Deleting what isn't there is no error.
  await removeInside(join(folder, 'lib'), 'never/there')
  expect(readdirSync(join(folder, 'lib'))).toEqual(['note'])
})

// The first name is longer than common file systems allow, the second leads through a plain file.
// `%#` puts the index into the title instead of the long name.
test.each([`${'x'.repeat(300)}.md`, 'file/a.md'])(
  'a place that cannot be read is no link to elsewhere (%#)',
  async (path) => {
    writeFileSync(join(folder, 'file'), '')
    expect(await reallyLiesIn(folder, join(folder, path))).toBe(true)
  },
)

test('deletes a link, but nothing behind it unless the base itself is the link', async () => {
  mkdirSync(join(folder, 'outside/inner'), { recursive: true })
  mkdirSync(join(folder, 'lib'))
  symlinkSync(join(folder, 'outside'), join(folder, 'lib/link'))
  await expect(removeInside(join(folder, 'lib'), 'link/inner')).rejects.toThrow('Refused')
  // Here the link is the base, so it is followed, and `inner` disappears from `outside`.
  await removeInside(join(folder, 'lib/link'), 'inner')
  // Removes the link itself. `outside` stays, empty since the step before.
  await removeInside(join(folder, 'lib'), 'link')
  expect([readdirSync(join(folder, 'lib')), readdirSync(join(folder, 'outside'))]).toEqual([[], []])
})
