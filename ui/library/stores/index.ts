/*
 * Builds the library's stores around one session and one set of shared lists, so that a change
 * through one store is seen by the others. The lists come first because almost everything else
 * takes them, and the tag store also needs the finished data store.
 */
import type { Sivu } from '../../common/host'
import type { WorkspaceSession } from '../session'
import { TranslatesStore } from '../translates/translates-store'
import { DataStore } from './data-store'
import { followDeletions } from './deletions'
import { createLibraryLists } from './library-lists'
import { SyncStore } from './sync-store'
import { TagStore } from './tag-store'
import { LibraryTrash } from './trash'
import { WorkspaceStore } from './workspace-store'

export type { DataStore } from './data-store'
export { convertFilesToTree } from './folder-tree'
export type { SyncSettings, SyncStore } from './sync-store'
export type { TagStore } from './tag-store'
export { tagUuid } from './tags'
export { toTrashEntry } from './trash'
export type { FolderListType, WorkspaceStore } from './workspace-store'

export function createLibraryStores(host: Sivu, session: WorkspaceSession) {
  const lists = createLibraryLists(session, host)
  const trash = new LibraryTrash(host, session, lists)
  const dataStore = new DataStore(host, session, lists, trash)
  // Follows the same lists as the stores, so the work for a removed document ends whichever store
  // removed it.
  followDeletions(session, lists)
  return {
    dataStore,
    workspaceStore: new WorkspaceStore(host, session, lists, trash),
    tagStore: new TagStore(session, lists, dataStore),
    translatesStore: new TranslatesStore(host, session),
    syncStore: new SyncStore(host, session, lists),
  }
}
