// Opens the store of the learning wikis over a host in memory.
import { vi } from 'vitest'
import { type Answers, fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { createLibraryStores } from '../../library'
import { WorkspaceSession } from '../../library/session'
import { normalizeWiki, type WikiRecord } from '../record'
import { WikiStore } from '../store'

/** Older than any index that a test creates, since a document that is newer than its index is stale. */
const cTime = new Date('2026-01-01')

/** Opens the workspaces "A" and "B". A has the documents a, b and c, and the stored wikis. */
export async function openWikis(stored: object[] = [], answers: Answers = {}) {
  const library = new FakeLibrary('A', 'B')
  library.addFiles('A', ...['a', 'b', 'c'].map((fileId) => ({ fileId, cTime })))
  for (const wiki of stored.map(normalizeWiki)) library.shelf('A').wikis.set(wiki.wikiId, { ...wiki })
  const { host, requests } = fakeHost({ ...library.answers, ...answers })
  const session = new WorkspaceSession()
  const libraryStores = createLibraryStores(host, session)
  const store = new WikiStore(host, session, libraryStores.dataStore)
  await session.enter()
  return {
    ...libraryStores,
    library,
    host,
    session,
    store,
    requests,
    files: () => libraryStores.dataStore.originFileData,
    /** Returns the wiki's stored record. */
    onDisk: (wikiId = 'w', workspaceId = 'A') =>
      library.shelf(workspaceId).wikis.get(wikiId) as unknown as WikiRecord,
    savesOf: () => requests.filter(([name]) => name === 'file.saveWikiDataItem').length,
    switchTo: (workspaceId: string) => switchTo(library, session, workspaceId),
  }
}

async function switchTo(library: FakeLibrary, session: WorkspaceSession, workspaceId: string) {
  await session.leave()
  for (const workspace of library.workspaces) workspace.isCurrent = workspace.workspaceId === workspaceId
  await session.enter()
}

export const embedded = (vectorCount: number, skippedFiles: object[] = []) => ({
  success: true as const,
  data: {
    message: '',
    vectorCount,
    skippedFiles: skippedFiles as Record<string, unknown>[],
    embedding: { serviceId: '', modelId: '', modelKey: '' },
  },
})

/** Returns a request that ends when the test resolves it. */
export function deferredAnswer<T>() {
  let answer: (value: T) => void = () => {}
  const promise = new Promise<T>((resolve) => {
    answer = resolve
  })
  return { promise, answer, ask: vi.fn(() => promise) }
}
