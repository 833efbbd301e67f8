// A program for a test. It stores newer and newer lists until it is killed, and prints the version of each that is
// stored.
import { writeSync } from 'node:fs'
import type { LibraryFileRecord, NoteData, WorkspaceRecord } from '../../../bridge/records'
import { listRequests } from '../records/lists'
import { noteRequests } from '../records/notes'
import { getCurrentWorkspaceRecord } from '../workspaces/workspace-list'
import { workspaceListRequests } from '../workspaces/workspaces'

/** The lists are so long that most of the time is spent writing. */
const RECORDS = 3000

const workspace: WorkspaceRecord = await getCurrentWorkspaceRecord()

for (let version = 1 + Number(workspace.describe); ; version++) {
  const records = Array.from({ length: RECORDS }, (_, id) => ({ id, version, text: 'x'.repeat(300) }))
  await Promise.all([
    listRequests['file.updateData'](records as unknown as LibraryFileRecord[], undefined),
    noteRequests['file.updateNoteData'](records as unknown as NoteData[], undefined, undefined),
    workspaceListRequests['workspace.saveWorkspace']({ ...workspace, describe: String(version) }),
  ])
  writeSync(1, `${version}\n`)
}
