import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { GroupContext } from '../../host'
import type { FileDialog } from '../../platform'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { exportFileRequests } from './export-file-dialog'

const place = temporaryLibrary()

let chosen: string | undefined
let shown: FileDialog | undefined
const dialogs = {
  save: async (dialog: FileDialog) => {
    shown = dialog
    return chosen
  },
}
const { exportFileDialog, 'file.exportPdf': exportPdf } = exportFileRequests({
  platform: { dialogs },
} as unknown as GroupContext)

test('a copy of a document goes where the user wants it', async () => {
  const other = join(place.root, 'Other.library')
  writeWorkspaces({ current: place.library, other })
  writeFileSync(join(other, 'a.PDF'), 'text')
  chosen = join(place.sources, 'copy.pdf')
  writeFileSync(chosen, 'older')
  expect(await exportFileDialog?.('/a.PDF', { workspaceId: 'other', name: 'Report' })).toEqual({
    success: true,
  })
  expect(shown).toMatchObject({
    ...{ title: '导出文件', buttonLabel: '保存', defaultPath: 'Report.pdf' },
    filters: [{ name: '文档', extensions: ['pdf'] }],
  })
  expect(readFileSync(chosen, 'utf8')).toBe('text')

  chosen = undefined
  const answer = await exportFileDialog?.(join(other, 'a.PDF'), {}, '/elsewhere/b.pdf')
  expect([answer, shown?.defaultPath]).toEqual([{ success: false, canceled: true }, '/elsewhere/b.pdf'])
  chosen = join(place.sources, 'no/such/folder')
  expect(await exportFileDialog?.('/a.PDF', { workspaceId: 'other' })).toMatchObject({ success: false })
  for (const path of ['/a.PDF', '/../Other.library/a.PDF', '']) {
    expect(await exportFileDialog?.(path, {})).toEqual({ success: false, error: '源文件不存在' })
  }
})

test('bytes of a PDF go where the user wants them', async () => {
  const bytes = new Uint8Array([37, 80, 68, 70])
  chosen = join(place.sources, 'marked.pdf')
  expect(await exportPdf?.(bytes, 'a-annotated.pdf')).toEqual({ success: true, filePath: chosen })
  expect(new Uint8Array(readFileSync(chosen))).toEqual(bytes)
  expect(shown).toMatchObject({ title: 'Export PDF', defaultPath: 'a-annotated.pdf' })
  chosen = undefined
  expect(await exportPdf?.(bytes, 'a.pdf')).toMatchObject({ success: false, canceled: true })
  chosen = join(place.sources, 'no/such/folder')
  expect(await exportPdf?.(bytes, 'a.pdf')).toEqual({ success: false, message: 'Failed to save PDF' })
})
