// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '../../dev/test-dom'
import type { Stores } from '../../common/inject'
import { StoresProvider } from '../../common/inject'
import { KitProvider } from '../../kit'
import { FolderSearch } from './folder-search'

/**
 * Three levels, listed from the deepest up. The tree shows only the first two, so "Interference"
 * can be reached only by searching.
 */
const allFolderList = [
  { folderId: 'deep', pid: 'waves', name: 'Interference' },
  { folderId: 'waves', pid: 'optics', name: 'Waves' },
  { folderId: 'optics', pid: '', name: 'Optics' },
  { folderId: 'nameless', pid: '', name: '' },
]
const onSelectFolder = vi.fn()

beforeEach(() => {
  onSelectFolder.mockClear()
  render(
    <KitProvider env="test">
      <StoresProvider value={{ workspaceStore: { allFolderList } } as unknown as Stores}>
        <FolderSearch onSelectFolder={onSelectFolder} />
      </StoresProvider>
    </KitProvider>,
  )
})
// Queries on `screen` cover the whole document, so a picker left from the previous test would make
// `getByRole` find two search fields.
afterEach(cleanup)

const names = () => screen.getAllByRole('treeitem').map((row) => row.textContent)
/**
 * Keys go to whatever has the focus, so each press depends on where the one before it left the
 * focus.
 */
const press = (key: string) => fireEvent.keyDown(document.activeElement as Element, { key })

test('the tree by keyboard: down to a folder, into it, and the one below it chosen', () => {
  expect(names()).toEqual(['Workspace', 'Optics', 'Untitled'])
  screen.getByRole('searchbox').focus()
  // The first key moves from the search field to "Workspace", the second to "Optics", and the
  // third opens it.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowRight']) press(key)
  expect(names()).toEqual(['Workspace', 'Optics', 'Waves', 'Untitled'])
  // On a folder that is already open, the right key moves to its first subfolder, "Waves".
  for (const key of ['ArrowRight', 'Enter']) press(key)
  expect(onSelectFolder.mock.lastCall?.[0]).toMatchObject({ folderId: 'waves' })
  // The first press goes back from "Waves" to "Optics" and the second closes it, which leaves
  // three rows.
  for (const key of ['ArrowLeft', 'ArrowLeft']) press(key)
  expect(names()).toHaveLength(3)
  fireEvent.click(screen.getByText('Workspace'))
  expect(onSelectFolder.mock.lastCall?.[0]).toMatchObject({ folderId: '' })
})

test('a search finds folders at any depth, and is case-sensitive', () => {
  const search = (value: string) => fireEvent.change(screen.getByRole('searchbox'), { target: { value } })
  search('nter')
  expect(names()).toEqual(['Interference'])
  search('optics')
  expect(screen.queryAllByRole('treeitem')).toEqual([])
})
