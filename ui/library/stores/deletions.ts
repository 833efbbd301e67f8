// Ends the work for documents that are deleted, in this window or on another computer.
import { difference } from 'es-toolkit'
import { reaction } from 'mobx'
import type { LibraryFileRecord, TrashEntry } from '../../common/types'
import type { WorkspaceSession } from '../session'
import type { LibraryLists } from './library-lists'

export function followDeletions(session: WorkspaceSession, { files, trash, workspaces }: LibraryLists) {
  const listDocuments = () => ({
    workspaceId: files.isOpen ? workspaces.value.current?.workspaceId : undefined,
    files: files.value,
    trash: trash.value,
  })
  reaction(
    listDocuments,
    (now, before) => {
      if (!session.hasJobs || !now.workspaceId || now.workspaceId !== before.workspaceId) return
      const removed = difference(idsOf(before.files), idsOf(now.files))
      session.endWorkFor(removed, false)
      if (!removed.length && now.trash === before.trash) return // Most changes delete nothing, and lists can be long.
      session.endWorkFor(difference(allIdsOf(before), allIdsOf(now)), true)
    },
    // On its way to the trash, a document is in neither list for a moment.
    { scheduler: (run) => queueMicrotask(run) },
  )
}

const idsOf = (files: LibraryFileRecord[]) => files.map(({ fileId }) => fileId)

/** Returns the ids of all documents in the library and its trash, including those inside deleted folders. */
const allIdsOf = ({ files, trash }: { files: LibraryFileRecord[]; trash: TrashEntry[] }) => [
  ...idsOf(files),
  ...trash.flatMap((entry) => [entry.id, ...idsOf(entry.files ?? [])]),
]
