// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { Stores } from '../common/inject'

const { navigate, navigateToReader, error } = vi.hoisted(() => ({
  navigate: vi.fn(),
  navigateToReader: vi.fn(async () => true),
  error: vi.fn(),
}))
vi.mock('../common/navigate', () => ({ navigate }))
vi.mock('../navigation/navigate-to-reader', () => ({ navigateToReader }))
vi.mock('../notes', () => ({ isNoteRoute: () => false }))
vi.mock('../kit', () => ({ toast: { error } }))

import { handleDeepLink } from './deep-link'

const paper = { fileId: 'paper', name: 'Paper', classify: 'pdf' }
const workspaces = [
  { workspaceId: 'here', name: 'Here' },
  { workspaceId: 'there', name: 'There' },
]
const library = {
  dataStore: { getFileData: (fileId: string) => (fileId === 'paper' ? paper : undefined) },
  workspaceStore: {
    curWorkspace: workspaces[0],
    getWorkspaceFromId: (id: string) => workspaces.find(({ workspaceId }) => workspaceId === id),
    getFolder: (folderId: string) => (folderId === 'unnamed' ? { folderId, name: '' } : undefined),
  },
} as unknown as Pick<Stores, 'dataStore' | 'workspaceStore'>

const follow = (params: Record<string, string>) =>
  handleDeepLink({ route: '/sivu/anywhere', params }, library)

beforeEach(() => vi.clearAllMocks())

test('a document opens in its reader, which gets the parameters but none that would change the tab', async () => {
  await follow({
    fileId: 'paper',
    workspaceId: 'here',
    annotationId: 'a',
    url: '/x',
    isMenu: 'true',
    title: 'y',
  })
  expect(navigateToReader).toHaveBeenCalledExactlyOnceWith(paper, {
    fileId: 'paper',
    workspaceId: 'here',
    annotationId: 'a',
  })
  expect(error).not.toHaveBeenCalled()
})

test('a folder opens on the home page', async () => {
  await follow({ folderId: 'unnamed' })
  expect(navigate).toHaveBeenCalledExactlyOnceWith('/sivu/home/unnamed', {
    state: { target: 'homeFolder', title: 'Untitled', folderId: 'unnamed' },
  })
})

test.each([
  [{ fileId: 'gone', workspaceId: 'here' }, ['No files found in the current workspace']],
  [
    { fileId: 'paper', workspaceId: 'there' },
    ['File not in the current workspace', "File's workspace: There"],
  ],
  [{ folderId: 'gone' }, ['Folder not found']],
])('%j opens nothing and says why', async (params, message) => {
  await follow(params as Record<string, string>)
  expect(error).toHaveBeenCalledExactlyOnceWith(...message)
  expect([navigate, navigateToReader].flatMap(({ mock }) => mock.calls)).toEqual([])
})

test('a link to nothing known only opens the window', async () => {
  await follow({ name: 'x' })
  expect([navigate, navigateToReader, error].flatMap(({ mock }) => mock.calls)).toEqual([])
})
