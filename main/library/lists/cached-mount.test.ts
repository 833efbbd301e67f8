// sshfs answers for 20 seconds from what it has last heard of a file, even if another computer has replaced that file.
import { execFileSync, spawnSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { NoteData, Tag } from '../../../bridge/records'
import { readCachedJson } from '../../host'
import { ask } from '../testing/ask'
import { temporaryLibrary } from '../testing/fixtures'
import { onSharedChange } from './shared-files'

const place = temporaryLibrary()

/**
 * Mounting needs root rights, the SFTP server program and sshfs itself. spawnSync sets `error`
 * when a program could not be started, so only the presence of sshfs is tested. Where one of the
 * three is missing, the tests below are skipped.
 */
const SFTP_SERVER = '/usr/lib/openssh/sftp-server'
const canMount =
  process.getuid?.() === 0 && existsSync(SFTP_SERVER) && !spawnSync('sshfs', ['--version']).error

afterEach(() => void spawnSync('umount', [place.library])) // Runs before the folder is deleted.

/** Mounts a folder as the library, and returns the folder. `user` is the one as whom the server works. */
function mountLibrary(user: number): string {
  const server = join(place.root, 'server')
  const connection = join(place.root, 'connect.sh')
  mkdirSync(server)
  // The mode of mkdirSync is narrowed by the umask, so the rights are set on their own. Otherwise
  // the server running as user 1000 could not replace files in a folder that root has made.
  execFileSync('chmod', ['777', place.root, server])
  // sshfs starts this script in place of ssh and talks SFTP over its input and output. No network
  // is involved, and the host name in the mount source below is only a form that sshfs expects.
  writeFileSync(connection, `#!/bin/sh\nexec setpriv --reuid ${user} --clear-groups ${SFTP_SERVER}\n`)
  execFileSync('chmod', ['755', connection])
  execFileSync('sshfs', ['-o', `ssh_command=${connection}`, `server:${server}`, place.library])
  return server
}

const note = (noteId: string, title = noteId) => ({ noteId, title, createTime: 1, updateTime: 1 }) as NoteData

/** Stores the notes as another computer does: the new file replaces the old one. */
function storeNotes(server: string, notes: NoteData[], time = new Date()) {
  const list = join(server, 'noteData.json')
  // The steps work on the server's folder and bypass the mount, so sshfs hears nothing of them.
  // The time is set before the rename, so the list appears at once with its final content and
  // time.
  writeFileSync(`${list}.new`, JSON.stringify(notes))
  utimesSync(`${list}.new`, time, time)
  renameSync(`${list}.new`, list)
}

test.runIf(canMount).each([
  ['the same user', 0],
  ['another user', 1000],
])('what %s has stored on the server is seen at the next save', async (_, user) => {
  const server = mountLibrary(user)
  const list = join(server, 'noteData.json')
  const notesThere = () => JSON.parse(readFileSync(list, 'utf8')) as NoteData[]
  await ask('file.getNoteData')
  await ask('file.updateNoteData', [note('first')])
  // In the first round the window knows "first", the server gets "there 0" and the window saves
  // "here 0", so three notes must remain. The second round does the same with a pause that is
  // still well within the 20 seconds.
  for (const pauseMs of [0, 1500]) {
    const own = (await ask('file.getNoteData')) as NoteData[]
    storeNotes(server, [...notesThere(), note(`there ${pauseMs}`)])
    // Asks the mount about the file after the replacement, so that sshfs holds an answer that it
    // may give again during the save.
    await stat(join(place.library, 'noteData.json'))
    await wait(pauseMs)
    await ask('file.updateNoteData', [...own, note(`here ${pauseMs}`)])
  }
  const ids = notesThere().map(({ noteId }) => noteId)
  expect(ids.sort()).toEqual(['first', 'here 0', 'here 1500', 'there 0', 'there 1500'])
})

test.runIf(canMount).each([
  ['the same user', 0],
  ['another user', 1000],
])('a list that %s has made longer on the server is not damaged', async (_, user) => {
  const server = mountLibrary(user)
  await ask('file.getNoteData')
  await ask('file.updateNoteData', [note('first')])
  await ask('file.saveTags', [{ uuid: 'tag' } as Tag]) // The mount remembers the sizes of all files from then on.
  const notes = [note('first'), note('there')]
  // The new list is longer than the file whose size the mount remembers. A read that stopped at
  // the old size would end in the middle of the JSON and look like a damaged file.
  storeNotes(server, notes)
  expect(await ask('file.getNoteData')).toMatchObject(notes)
  expect(readdirSync(server).filter((name) => name.includes('damaged'))).toEqual([])
})

test.runIf(canMount).each([
  ['', 0],
  [', also when the last version is packed meanwhile', 4000],
])('a change that was stored in the same second, in the same length, is kept%s', async (_, pauseMs) => {
  const server = mountLibrary(0)
  const list = join(server, 'noteData.json')
  await ask('file.getNoteData')
  await ask('file.updateNoteData', [note('a', 'here')])
  // "here" and "mine" have four letters each and the new file takes over the time of the old one,
  // so neither length nor time reveals the change.
  storeNotes(server, [note('a', 'mine')], statSync(list).mtime)
  await wait(pauseMs)
  // The window still sends "here" for the first note, which is what it had stored itself. Only the
  // second note is its own change, so "mine" has to survive.
  await ask('file.updateNoteData', [note('a', 'here'), note('b')])
  expect(JSON.parse(readFileSync(list, 'utf8'))).toEqual([note('a', 'mine'), note('b')])
})

test.runIf(canMount)(
  'a list that only the window has changed is not read again because of a damaged record',
  async () => {
    const server = mountLibrary(0)
    const onChange = vi.fn()
    onTestFinished(onSharedChange(onChange))
    // The title of the second record is a number. If reading drops or alters that record, the
    // window's next save differs from the disk although nobody else has written, and that must not
    // be reported as a foreign change.
    storeNotes(server, [note('a'), { noteId: 'damaged', title: 1 } as unknown as NoteData])
    const notes = (await ask('file.getNoteData')) as NoteData[]
    await ask('file.updateNoteData', [...notes, note('b')])
    expect(onChange).not.toHaveBeenCalled()
  },
)

test.runIf(canMount)('a list is cached when no other version can have its time any more', async () => {
  storeNotes(mountLibrary(0), [note('a')])
  const read = () => readCachedJson(join(place.library, 'noteData.json'), [], 'noteId')
  const first = await read()
  // Identity shows whether the cache answered: a new object means that the file was parsed again.
  // The file is so young that another version could still be stored with the same time.
  expect(await read()).not.toBe(first)
  // The spy calls the real clock until it has a return value, so the argument is the real time.
  // From then on the clock stands still, five seconds ahead.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5000)
  onTestFinished(() => void vi.restoreAllMocks())
  expect(await read()).toBe(await read())
})
