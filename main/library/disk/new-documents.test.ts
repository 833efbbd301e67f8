import { writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { LibraryFileRecord } from '../../../bridge/records'
import type { GroupContext } from '../../host'
import { importRequests } from '../import/import'
import { ask } from '../testing/ask'
import { temporaryLibrary } from '../testing/fixtures'

/** The paths that were flushed to disk, in order. "sync" stands for the whole file system. */
const flushed = vi.hoisted((): string[] => [])

vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  const open: typeof fs.open = async (path, ...options) => {
    const file = await fs.open(path, ...options)
    const sync = file.sync.bind(file)
    return Object.assign(file, { sync: () => sync().then(() => void flushed.push(String(path))) })
  }
  return { ...fs, open }
})

vi.mock('../../host', async (original) => {
  const host = await original<typeof import('../../host')>()
  const readProcessOutput: typeof host.readProcessOutput = async (...call) => {
    const output = await host.readProcessOutput(...call)
    flushed.push(call[0])
    return output
  }
  return { ...host, readProcessOutput }
})

const place = temporaryLibrary()
const { 'file.saveFile': saveFile } = importRequests({} as GroupContext)
beforeEach(() => void flushed.splice(0))

/** Returns the paths that were flushed to disk before the list was. */
async function importAndList(count: number): Promise<string[]> {
  const source = join(place.sources, 'a.txt')
  writeFileSync(source, 'text')
  const replies = await Promise.all(Array.from({ length: count }, (_, id) => saveFile(source, `${id}`)))
  expect(flushed).toEqual([])
  await ask(
    'file.updateData',
    replies.map(({ metadata }) => metadata as LibraryFileRecord),
  )
  return flushed.slice(
    0,
    flushed.findIndex((path) => path.includes('.file.json.')),
  )
}

test('a new document is forced to disk before the list that names it, and only once', async () => {
  const paths = (await importAndList(1)).map((path) => relative(place.library, path))
  expect(paths).toEqual(expect.arrayContaining(['md/0/0.txt', 'md/0', 'md']))
  flushed.splice(0)
  expect(await importAndList(0)).toEqual([])
})

test.runIf(process.platform === 'linux')('a large batch takes one flush', async () => {
  expect(await importAndList(40)).toEqual(['sync'])
})
