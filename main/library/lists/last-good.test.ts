/*
 * Checks when the copies beside a library's lists are made and which versions they hold, with only
 * setTimeout faked, so that the interval can be skipped while files are really read and written.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { NoteData } from '../../../bridge/records'
import { runShutdownWork } from '../../host/lifecycle/shutdown'
import { ask } from '../testing/ask'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { readLastGood } from './last-good'

const place = temporaryLibrary()
beforeEach(() => writeWorkspaces({ default: place.library }))

const writeNote = (title: string) => ask('file.updateNoteData', [{ noteId: 'n', title } as NoteData])
const copyOf = (name: string) => readLastGood(join(place.library, name))

test('lists are copied every few minutes and at the end, unless they are damaged', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  await ask('file.getNoteData')
  await writeNote('First')
  vi.advanceTimersByTime(60_000)
  await writeNote('Second')
  vi.advanceTimersByTime(60_000)
  expect(await copyOf('noteData.json')).toBeUndefined()
  // Later saves do not restart the timer, so 1 + 1 + 3 minutes complete the interval of five.
  vi.advanceTimersByTime(3 * 60_000)
  const copied = [{ noteId: 'n', title: 'Second' }]
  await vi.waitFor(async () => expect(await copyOf('noteData.json')).toEqual(copied))

  await writeNote('Third')
  // The list breaks off within a record. The work at shutdown must therefore leave the copy with
  // "Second" in place, yet still copy the tags.
  writeFileSync(join(place.library, 'noteData.json'), '[{"noteId":"n","ti')
  await ask('file.getTags')
  await ask('file.saveTags', [{ uuid: 't' }] as never)
  await runShutdownWork()
  expect(await copyOf('noteData.json')).toEqual(copied)
  expect(await copyOf('tags.json')).toEqual([{ uuid: 't' }])
})
