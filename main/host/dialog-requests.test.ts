/*
 * Runs the dialog handlers against a platform made of mocks, while the paths to open are real
 * files and folders. The handlers are created once, so all tests share the mocks and the memory of
 * the double-click guard. Calls to `openInSystem` add up: the test that counts them comes before
 * the one that opens programs, which looks only at the last call.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { DialogOptions } from '../../bridge/records'
import { dialogRequests } from './dialog-requests'
import type { GroupContext } from './requests'

const open = vi.fn<(options: object) => Promise<string[]>>()
const save = vi.fn<(options: object) => Promise<string | undefined>>()
const openInSystem = vi.fn()
/**
 * Only the parts that the tested handlers use are filled in, hence the cast below.
 */
const platform = { dialogs: { open, save }, shell: { open: openInSystem }, clipboard: {} }
const { openDialog, openFolderDialog } = dialogRequests({ platform } as unknown as GroupContext)

// `openFolderDialog` prints each path it is given.
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
})

// The extension is in lower case while path and name keep theirs. A single answer is the first
// path, and an empty choice gives undefined in both forms.
test.each([
  [['/a/B.C.PDF', '/a/none'], true, [file('/a/B.C.PDF', 'pdf', 'B.C.PDF'), file('/a/none', '', 'none')]],
  [['/a/b.txt', '/a/none'], false, file('/a/b.txt', 'txt', 'b.txt')],
  [[], true, undefined],
  [[], false, undefined],
])('an open dialog that gives %j, several wanted: %s', async (paths, multiple, answer) => {
  open.mockResolvedValueOnce(paths)
  const options: DialogOptions = { title: 'Open', properties: ['openDirectory', 'multiSelections'] }
  expect(await openDialog?.('showOpenDialogSync', options, multiple)).toEqual(answer)
  // The dialog's `multiple` comes from the properties, even in the cases where the caller wants
  // one path; the third argument only shapes the answer.
  expect(open).toHaveBeenLastCalledWith({ title: 'Open', directory: true, multiple: true })
})

test('a save dialog gives one path or none; other dialogs are refused', async () => {
  save.mockResolvedValueOnce('/a/b.SVG').mockResolvedValueOnce(undefined)
  expect(await openDialog?.('showSaveDialogSync')).toEqual(file('/a/b.SVG', 'svg', 'b.SVG'))
  expect(await openDialog?.('showSaveDialogSync', {}, true)).toBeUndefined()
  // Every plain object inherits "constructor", so a handler that looked kinds up in an object
  // would find something here.
  await expect(openDialog?.('constructor' as 'showOpenDialogSync')).rejects.toThrow('Unknown dialog')
})

test('a double click opens one dialog; another click opens the next, even if the first dialog is still open', async () => {
  // With the clock held at 0, the first two calls fall within the 900 ms of a double click; 5000
  // lies beyond.
  const time = vi.spyOn(performance, 'now').mockReturnValue(0)
  onTestFinished(() => time.mockRestore())
  // Replaced by the promise's own function below, which keeps the first dialog open until the test
  // answers it.
  let resolve = (_: string[]) => {}
  open
    .mockClear()
    .mockReturnValueOnce(new Promise((answer) => (resolve = answer)))
    .mockResolvedValue([])
  const first = openDialog?.('showOpenDialogSync')
  expect(await openDialog?.('showOpenDialogSync')).toBeUndefined()
  expect(open).toHaveBeenCalledTimes(1)
  time.mockReturnValue(5000)
  await openDialog?.('showOpenDialogSync')
  expect(open).toHaveBeenCalledTimes(2)
  resolve(['/a/b.txt'])
  // The first request still gets its own answer, although a later dialog has opened and closed
  // meanwhile.
  expect(await first).toEqual(file('/a/b.txt', 'txt', 'b.txt'))
})

test('only what exists is opened in the system', async () => {
  // Joining the parts cancels "none" against "..", which leaves the temporary folder itself.
  expect(await openFolderDialog?.([tmpdir(), 'none', '..'])).toBe(true)
  expect(openInSystem).toHaveBeenCalledExactlyOnceWith(tmpdir())
  // The last three are refused as relative paths: joining an empty list gives ".".
  for (const path of [`${tmpdir()}/none`, '', '.', []]) expect(await openFolderDialog?.(path)).toBe(false)
  // The running program exists but is a file, so `foldersOnly` refuses it.
  expect(await openFolderDialog?.(process.execPath, { foldersOnly: true })).toBe(false)
  expect(openInSystem).toHaveBeenCalledTimes(1)
})

test('for a program only its folder is opened, whatever the name is', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-programs-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // Covers upper case, a trailing dot and space, which Windows ignores in names, a missing
  // extension, and contents that reveal a program behind a harmless name.
  const files = {
    'Report.EXE': '',
    'Report.desktop': '',
    'Report.lnk. ': '',
    Report: 'text',
    'Report.docx': '#!/bin/sh',
    'Report.xyz': '[Desktop Entry]',
  }
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content)
  // The link looks like a document, so the result depends on judging its target.
  symlinkSync(join(folder, 'Report.EXE'), join(folder, 'Link.pdf'))
  mkdirSync(join(folder, 'Report.app'))
  for (const name of [...Object.keys(files), 'Link.pdf', 'Report.app']) {
    expect(await openFolderDialog?.([folder, name])).toBe(true)
    expect(openInSystem, name).toHaveBeenLastCalledWith(folder)
  }
  // The counterexample: a document is opened itself, and the extra dot in its name doesn't matter.
  writeFileSync(join(folder, 'Letter.v1.doc'), 'text')
  await openFolderDialog?.([folder, 'Letter.v1.doc'])
  expect(openInSystem).toHaveBeenLastCalledWith(join(folder, 'Letter.v1.doc'))
})

function file(path: string, extension: string, name: string) {
  return { path, extension, name }
}
