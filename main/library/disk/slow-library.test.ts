import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { TrashEntry } from '../../../bridge/records'
import { resolveUserDataPath } from '../../host'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { eraseLeftDocuments } from './erased-documents'
import { removeUnlistedFolder } from './remove-document'
import { removeUnlistedDocuments } from './unlisted-documents'

/** Called with the path of each file that is read or checked while the whole host waits. */
const blocking = vi.hoisted(() => ({ listener: (_path: string) => {} }))
vi.mock('node:fs', async (importOriginal) => {
  const original = await importOriginal<typeof import('node:fs')>()
  const names = ['existsSync', 'lstatSync', 'readFileSync', 'realpathSync', 'statSync'] as const
  const watched = names.map((name) => {
    const call = original[name] as (...args: unknown[]) => unknown
    const watch = (...args: unknown[]) => {
      blocking.listener(String(args[0]))
      return call(...args)
    }
    return [name, Object.assign(watch, call)]
  })
  return { ...original, ...Object.fromEntries(watched) }
})

const place = temporaryLibrary()

test('work on documents never makes the host wait for the drive of their library', async () => {
  const library = join(place.root, 'drive/Slow.library')
  writeWorkspaces({ slow: library })
  const path = '/pdf/a/a.pdf'
  mkdirSync(join(library, 'pdf/a'), { recursive: true })
  writeFileSync(join(library, path), '')

  const calls: string[] = []
  blocking.listener = (one) => one.startsWith(join(place.root, 'drive')) && calls.push(one)
  await ask('file.getLibraryIndex')
  await ask('file.updateAnnotations', [{ id: 'one', type: 'highlight' }], path, 'slow')
  await ask('file.saveFileData', path, { fileName: 'content', contents: { type: 'doc' } }, 'slow')
  expect(await ask('file.readFileData', path, ['annotations', 'content'], 'slow', true)).toEqual({
    annotations: [expect.objectContaining({ id: 'one' })],
    content: { type: 'doc' },
  })
  const entry = { id: 'a', originalData: { path, fileId: 'a' } } as unknown as TrashEntry
  await ask('file.saveTrash', [entry])
  await ask('file.saveTrash', [], [{ path, fileId: 'a', workspaceId: 'slow' }])
  expect(await ask('file.fileExist', { path, workspaceId: 'slow' })).toBe(false)

  // The last run of the host has left these.
  writeFileSync(resolveUserDataPath('erased-documents.jsonl'), JSON.stringify({ library, path }))
  const unlisted = { library, kind: 'pdf', id: 'b', time: 0 }
  writeFileSync(resolveUserDataPath('unlisted-documents.jsonl'), JSON.stringify(unlisted))
  expect(await eraseLeftDocuments()).toBe(true)
  await removeUnlistedDocuments(removeUnlistedFolder)
  blocking.listener = () => {}
  expect(calls).toEqual([])
})
