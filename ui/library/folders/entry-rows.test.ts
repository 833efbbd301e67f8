/*
 * Checks the rows behind the folder trees and the favourites without rendering anything. Small
 * builders make the records, and each tree row becomes text with a dash per level and an arrow if
 * it can open, so an expected list reads like the drawn tree.
 */
import { expect, test } from 'vitest'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { favouriteRows, treeRows } from './entry-rows'

const folder = (folderId: string, pid = '', more = {}) =>
  ({ folderId, pid, name: folderId, ...more }) as FolderRecord
const file = (fileId: string, folderId = '', more = {}) =>
  ({ fileId, folderId, name: fileId, ...more }) as LibraryFileRecord

/**
 * Children stand before their parents, so the rows cannot rely on parents coming first. "deep" is
 * at the third level and stays hidden even when "waves" is open.
 */
const folders = [folder('deep', 'waves'), folder('waves', 'optics'), folder('optics'), folder('empty')]
const files = [file('lens', 'optics'), file('ripple', 'waves'), file('loose')]
const drawn = (openIds: string[], limit?: number) =>
  treeRows({ folders, files }, new Set(openIds), limit).map(
    ({ id, level, isOpen }) => `${'-'.repeat(level)}${id}${isOpen === undefined ? '' : isOpen ? ' ▾' : ' ▸'}`,
  )

test.each([
  ['closed', [], ['-optics ▸', '-empty', '-loose']],
  ['open', ['optics'], ['-optics ▾', '--waves ▸', '--lens', '-empty', '-loose']],
  [
    'open to the last level',
    ['optics', 'waves'],
    ['-optics ▾', '--waves ▾', '---ripple', '--lens', '-empty', '-loose'],
  ],
])('folders that are %s', (_, openIds, expected) => {
  expect(drawn(openIds)).toEqual(expected)
})

test('the limit counts folders before documents', () => {
  // Limit 3 takes "optics", "empty" and "loose". The open "optics" adds "waves" and "lens", which
  // do not count, so there are five rows.
  expect(drawn(['optics'], 3)).toHaveLength(5)
  expect(drawn([], 2)).toEqual(['-optics ▸', '-empty'])
})

test('favourites are sorted by the time when they were marked, folders and documents alike', () => {
  const starred = (favorateTime: number) => ({ isFavorate: true, favorateTime })
  const rows = favouriteRows({
    folders: [folder('second', 'first', starred(3)), folder('first', '', starred(1)), folder('plain')],
    files: [file('paper', 'second', starred(2)), file('other')],
  })
  expect(rows.map(({ id }) => id)).toEqual(['second', 'paper', 'first'])
})
