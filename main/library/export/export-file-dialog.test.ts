/*
 * Drives the two exports by dialog, one that copies a document and one that writes bytes from the
 * window. The fake dialog answers with `chosen` and keeps what it was asked in `shown`, so a test
 * sets the answer first and inspects the question afterwards. Success, dismissal and a target that
 * can't be written are covered for both.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { rememberOutsideFiles } from '../disk/outside-files'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { FakeSaveDialog } from '../testing/save-dialog'
import { exportFileRequests } from './export-file-dialog'

const place = temporaryLibrary()

const dialog = new FakeSaveDialog()
const { exportFileDialog, 'file.exportPdf': exportPdf } = exportFileRequests(dialog.context)

test('a copy of a document goes where the user wants it', async () => {
  const other = join(place.root, 'Other.library')
  writeWorkspaces({ current: place.library, other })
  // The extension is in capitals to show that the suggested name and the filter use small letters.
  writeFileSync(join(other, 'a.PDF'), 'text')
  dialog.chosen = join(place.sources, 'copy.pdf')
  // The older file at the target must be replaced, not kept or extended.
  writeFileSync(dialog.chosen, 'older')
  expect(await exportFileDialog?.('/a.PDF', { workspaceId: 'other', name: 'Report' })).toEqual({
    success: true,
  })
  expect(dialog.shown).toMatchObject({
    title: 'Export File',
    buttonLabel: 'Save',
    defaultPath: 'Report.pdf',
    filters: [{ name: 'Document', extensions: ['pdf'] }],
  })
  expect(readFileSync(dialog.chosen, 'utf8')).toBe('text')

  dialog.chosen = undefined
  await rememberOutsideFiles([join(other, 'a.PDF')])
  // A default path from the caller wins over the name of the source, and it is seen even though
  // the dialog is dismissed.
  const answer = await exportFileDialog?.(join(other, 'a.PDF'), {}, '/elsewhere/b.pdf')
  expect([answer, dialog.shown?.defaultPath]).toEqual([
    { success: false, canceled: true },
    '/elsewhere/b.pdf',
  ])
  dialog.chosen = join(place.sources, 'no/such/folder')
  expect(await exportFileDialog?.('/a.PDF', { workspaceId: 'other' })).toMatchObject({ success: false })
  // Without a workspace, the first path is looked up in the current library, which has no such
  // file. The second tries to climb from there into the other library. Both get the same answer as
  // an empty path.
  for (const path of ['/a.PDF', '/../Other.library/a.PDF', '']) {
    expect(await exportFileDialog?.(path, {})).toMatchObject({ success: false, error: '源文件不存在' })
  }
})

test('bytes of a PDF go where the user wants them', async () => {
  const bytes = new Uint8Array([37, 80, 68, 70])
  dialog.chosen = join(place.sources, 'marked.pdf')
  expect(await exportPdf?.(bytes, 'a-annotated.pdf')).toEqual({ success: true, filePath: dialog.chosen })
  expect(new Uint8Array(readFileSync(dialog.chosen))).toEqual(bytes)
  expect(dialog.shown).toMatchObject({ title: 'Export PDF', defaultPath: 'a-annotated.pdf' })
  dialog.chosen = undefined
  expect(await exportPdf?.(bytes, 'a.pdf')).toMatchObject({ success: false, canceled: true })
  dialog.chosen = join(place.sources, 'no/such/folder')
  // The reply has a fixed message, so the reason of the failure isn't part of it.
  expect(await exportPdf?.(bytes, 'a.pdf')).toEqual({ success: false, message: 'Failed to save PDF' })
})
