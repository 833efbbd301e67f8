// The lists that the host keeps for each workspace, as the window shows them. All stores of the library share them, and
// change them only through the session.
import { CodedError, restoreError } from '../../../base/errors/coded-error'
import type { LibraryIndex } from '../../../bridge/records'
import type { Sivu } from '../../common/host'
import type { FolderRecord, LibraryFileRecord, OpenRecord, Tag, WorkspaceRecord } from '../../common/types'
import type { WorkspaceSession } from '../session'
import { sortNoteData } from './notes'
import { tagsById } from './tags'

interface Workspaces {
  all: WorkspaceRecord[]
  current: WorkspaceRecord | undefined
}

export type LibraryLists = ReturnType<typeof createLibraryLists>

export function createLibraryLists(session: WorkspaceSession, host: Sivu) {
  const { file, workspace } = host
  let loadingIndex: ReturnType<typeof file.getLibraryIndex> | undefined

  /** The session loads all lists at the same moment. Those between which records move share one request. */
  async function loadFromIndex<List extends keyof LibraryIndex>(list: List): Promise<LibraryIndex[List]> {
    loadingIndex ??= file.getLibraryIndex()
    queueMicrotask(() => {
      loadingIndex = undefined
    })
    const content = (await loadingIndex)[list]
    if (!Array.isArray(content)) throw restoreError(content)
    return content
  }

  return {
    /** Loaded together with the other lists, so that no screen combines a workspace with the documents of another. */
    workspaces: session.list<Workspaces>({
      name: 'workspaces',
      initial: { all: [], current: undefined },
      load: async () => {
        const [all, current] = await Promise.all([workspace.getWorkspace(), workspace.getCurrentWorkspace()])
        // The host leaves out workspaces whose folder is missing, and the current one may be such a workspace.
        return { all: all.some(({ path }) => path === current.path) ? all : [current, ...all], current }
      },
      workspaceOf: ({ current }) => current?.path,
      save: () => Promise.reject(new Error('Workspaces are saved one by one')),
    }),
    folders: session.list<FolderRecord[]>({
      name: 'folders',
      initial: [],
      load: () => loadFromIndex('folders'),
      save: (list) => workspace.saveFolderData(list),
    }),
    files: session.list<LibraryFileRecord[]>({
      name: 'files',
      initial: [],
      load: () => loadFromIndex('files'),
      save: (list) => file.updateData(list),
    }),
    trash: session.list({
      name: 'trash',
      initial: [],
      load: () => loadFromIndex('trash'),
      save: (list) => file.saveTrash(list),
    }),
    notes: session.list({
      name: 'notes',
      initial: [],
      load: async () => sortNoteData(await file.getNoteData()),
      save: (list, base) => file.updateNoteData(list, undefined, base),
    }),
    tags: session.list<Map<string, Tag>>({
      name: 'tags',
      initial: new Map(),
      load: async () => tagsById(await file.getTags()),
      save: (tags) => file.saveTags([...tags].map(([uuid, tag]) => ({ ...tag, uuid }))),
    }),
    mindMaps: session.list<Map<string, unknown>>({
      name: 'mind maps',
      initial: new Map(),
      load: async () => new Map(await file.getMindMapData()),
      save: (records) => file.saveMindMapData([...records]),
    }),
    summaries: session.list<Map<string, unknown>>({
      name: 'summaries',
      initial: new Map(),
      load: async () => new Map(await file.getSummaryData()),
      save: (records) => file.saveSummaryData([...records]),
    }),
    arxiv: session.list<OpenRecord[]>({
      name: 'arXiv favourites',
      initial: [],
      load: () => file.getArxivPapers(),
      save: (list) => file.updateArxivPapers(list),
    }),
  }
}

export function currentWorkspace({ workspaces }: Pick<LibraryLists, 'workspaces'>): WorkspaceRecord {
  const { current } = workspaces.value
  if (!current) throw new CodedError('workspaceNotLoaded', {})
  return current
}

/**
 * Returns the workspace for new documents. Throws when its list could not be loaded: the documents would be on the
 * disk, but in no list.
 */
export function importTarget(lists: Pick<LibraryLists, 'workspaces' | 'files'>): WorkspaceRecord {
  const { isOpen, failure } = lists.files
  if (!isOpen && failure) throw failure
  return currentWorkspace(lists)
}
