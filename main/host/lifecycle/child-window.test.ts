/*
 * Sends export and abort requests through a RequestTable and checks which commands reach the child
 * window. The fake platform lists windows in the order they open, so index 0 is the window opened
 * by hand and index 1 is the child.
 */
import { expect, test } from 'vitest'
import { RequestTable } from '../requests'
import { FakePlatform } from '../testing/fake-platform'
import { windowRequests } from './child-window'

test('export commands reach the child window, which is opened for an export but not for an abort', async () => {
  const platform = new FakePlatform()
  const window = await platform.windows.open({ page: '', title: '', size: { width: 1, height: 1 } })
  const table = new RequestTable()
  table.add(windowRequests({ platform, window }))

  // No child exists yet, so the abort has nobody to go to and is dropped.
  await table.answer('file.abortExport', ['a'])
  expect(platform.opened).toHaveLength(1)

  await table.answer('file.exportPdfFile', ['a', { lang: 'ja' }, { lineHeight: 1.5, scale: 2 }])
  const child = platform.opened[1]
  expect(child?.pushes).toEqual([])
  child?.emit('loaded', undefined)
  child?.emit('loaded', undefined) // A reload must not export again.
  await table.answer('file.abortExport', ['a'])
  expect(child?.pushes.map(([, command]) => command)).toEqual([
    { type: 'export-pdf', fileId: 'a', translateOpts: { lang: 'ja' }, lineHeight: 1.5, scale: 2 },
    { type: 'abort-export-pdf', fileId: 'a' },
  ])
})
