// All workspaces, the current one, and its folders.
import { makeObservable, observableRef, reaction, runInAction } from 'mobx'
import { CodedError, restoreError } from '../../../base/errors/coded-error'
import { eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import type { FolderRecord, WorkspaceRecord } from '../../common/types'
import type { WorkspaceSession } from '../session'
import { buildFolderTree, type FolderNode } from './folder-tree'
import type { LibraryLists } from './library-lists'
import type { LibraryTrash } from './trash'
import { readCopy, writeCopy } from './workspace-copy'

/** The list of the sidebar from which the shown folder was opened. */
export type FolderListType = 'homeFolder' | 'favoriteFolder'

const COPY_DELAY_MS = 200

export class WorkspaceStore {
  selectFolderType: FolderListType = 'homeFolder'
  importing = false
  exporting = false

  readonly #host: Sivu
  readonly #session: WorkspaceSession
  readonly #lists: LibraryLists
  readonly #trash: LibraryTrash

  constructor(host: Sivu, session: WorkspaceSession, lists: LibraryLists, trash: LibraryTrash) {
    this.#host = host
    this.#session = session
    this.#lists = lists
    this.#trash = trash
    makeObservable(this, {
      selectFolderType: observableRef,
      importing: observableRef,
      exporting: observableRef,
    })
    this.#showCopy()
    reaction(() => this.#copy(), writeCopy, { delay: COPY_DELAY_MS })
  }

  get spaceList(): WorkspaceRecord[] {
    return this.#lists.workspaces.value.all
  }

  get curWorkspace(): WorkspaceRecord | undefined {
    return this.#lists.workspaces.value.current
  }

  /** Newest first. */
  get allFolderList(): FolderRecord[] {
    return this.#lists.folders.value
  }

  initData = () => this.#session.reload()

  getWorkspaceFromId = (workspaceId: string) => this.spaceList.find((one) => one.workspaceId === workspaceId)

  /** `relativePath` is a stored path, which begins with a separator. */
  getFullPath = (workspaceId: string, relativePath: string) =>
    (this.getWorkspaceFromId(workspaceId)?.path ?? '') + relativePath

  getFolder = (folderId: string) => this.allFolderList.find((folder) => folder.folderId === folderId)

  /** Part of the store's contract. Nothing in the window calls it yet. */
  getFolderList = (parentId = '') =>
    structuredClone(this.allFolderList.filter(({ pid }) => (pid ?? '') === parentId))

  /** Returns two levels of folders with their documents. Only tests call this so far. */
  getFolderTree = (): FolderNode[] => buildFolderTree(this.allFolderList, this.#lists.files.value)

  /** Shows another workspace as the current one without loading it. Only tests call this so far. */
  setCurWorkspace(workspace: WorkspaceRecord) {
    this.#lists.workspaces.show({ all: this.spaceList, current: workspace })
  }

  setSelectFolderType(type: FolderListType) {
    runInAction(() => {
      this.selectFolderType = type
    })
  }

  // Workspaces

  /** Whether long jobs are waiting or running in the current workspace. */
  get hasJobs(): boolean {
    return this.#session.hasJobs
  }

  cancelJobs = () => this.#session.cancelJobs()

  /** Saves the current workspace, closes all documents and loads the lists of the other workspace. */
  async selectCurrentWorkspace(workspace: WorkspaceRecord) {
    const left = this.curWorkspace
    await this.#session.leave()
    try {
      await this.#makeCurrent(this.getWorkspaceFromId(workspace.workspaceId) ?? workspace)
      eventBus.emit('need:change:tab', null)
    } catch (error) {
      // The host may have switched already. Lists of the old workspace must not be written into the new one.
      if (left) await this.#makeCurrent(left).catch((cause) => console.error('No way back:', cause))
      throw error
    } finally {
      await this.#session.enter()
    }
  }

  async #makeCurrent(workspace: WorkspaceRecord) {
    const answer = await this.#host.workspace.saveWorkspace({ ...workspace, isCurrent: true })
    if (!answer.success) throw restoreError(answer)
  }

  /** Creates a workspace, or changes one that has this id. A new one is not shown until it is selected. */
  async createWorkspace(workspace: WorkspaceRecord) {
    const { workspaceId } = workspace
    if (this.getWorkspaceFromId(workspaceId)) return this.#changeWorkspace(workspace)
    // The host writes lists into the current workspace, so it must not switch while this one is shown.
    const answer = await this.#host.workspace.saveWorkspace({ ...workspace, isCurrent: false })
    if (answer.success) this.#lists.workspaces.show({ all: answer.workspaceData, current: this.curWorkspace })
    return answer
  }

  /** Shows the change at once, so that the user can type into a field that is saved with each letter. */
  async #changeWorkspace(workspace: WorkspaceRecord) {
    const { workspaceId } = workspace
    const saved = { ...workspace, isCurrent: workspaceId === this.curWorkspace?.workspaceId }
    const replaced = (one?: WorkspaceRecord) => (one?.workspaceId === workspaceId ? saved : one)
    let answer: Awaited<ReturnType<Sivu['workspace']['saveWorkspace']>> | undefined
    await this.#session.change(
      this.#lists.workspaces,
      ({ all, current }) => ({ all: all.map((one) => replaced(one) ?? one), current: replaced(current) }),
      async () => {
        answer = await this.#host.workspace.saveWorkspace(saved)
      },
    )
    return answer
  }

  /** Deletes the workspace's folder from the disk. Returns the workspace that is current then. */
  async deleteWorkspace(workspace: WorkspaceRecord) {
    const { workspaceId } = workspace
    if (workspaceId !== this.curWorkspace?.workspaceId) {
      await this.#deleteOnHost(workspace)
      const all = this.spaceList.filter((one) => one.workspaceId !== workspaceId)
      this.#lists.workspaces.show({ all, current: this.curWorkspace })
      return this.curWorkspace
    }
    await this.#session.leave({ discard: true })
    try {
      await this.#deleteOnHost(workspace)
      eventBus.emit('need:change:tab', null)
    } finally {
      await this.#session.enter()
    }
    return this.curWorkspace
  }

  async #deleteOnHost(workspace: WorkspaceRecord) {
    if (!(await this.#host.workspace.deleteWorkspace(workspace)))
      throw new CodedError('workspaceNotDeleted', { name: workspace.name })
  }

  async exportWorkspace(workspace: WorkspaceRecord) {
    this.#setFlag('exporting', true)
    try {
      await this.#session.flush()
      return await this.#host.workspace.exportWorkspace(workspace)
    } finally {
      this.#setFlag('exporting', false)
    }
  }

  async importWorkspace(target: WorkspaceRecord) {
    const importInto = () => this.#host.workspace.importWorkspace(target)
    this.#setFlag('importing', true)
    try {
      const isCurrent = target.workspaceId === this.curWorkspace?.workspaceId
      return await (isCurrent ? this.#session.whileHostWrites(importInto) : importInto())
    } finally {
      this.#setFlag('importing', false)
    }
  }

  // Folders

  /** The host creates the folder without a name and stores it in its list. */
  async addFolder(parentId = ''): Promise<FolderRecord | undefined> {
    const folder = await this.#host.workspace.saveFolder(parentId)
    if (!folder?.folderId) return undefined
    await this.#session.adopt(this.#lists.folders, (list) => [
      folder,
      ...list.filter(({ folderId }) => folderId !== folder.folderId),
    ])
    return { ...folder }
  }

  /** Changing `pid` moves the folder. */
  updateFolder(folder: FolderNode) {
    const { fileList: _, children: __, ...record } = folder
    return this.#changeFolder(folder.folderId, () => record)
  }

  updateFolderName(folderId: string, name: string) {
    return this.#changeFolder(folderId, (folder) => ({ ...folder, name }))
  }

  async #changeFolder(folderId: string, change: (folder: FolderRecord) => FolderRecord) {
    if (!this.getFolder(folderId)) return
    await this.#session.change(this.#lists.folders, (list) =>
      list.map((folder) => (folder.folderId === folderId ? change(folder) : folder)),
    )
  }

  /** Moves the folder with its whole content to the trash. */
  softDeleteFolder = (folder: FolderRecord) => this.#trash.moveFolderIn(folder)

  /** Deletes folders for good, with their whole content. Nothing in the window calls this yet. */
  async deleteFolder(folderId: string | string[]) {
    const answers = await this.#trash.eraseFolders([folderId].flat())
    return Array.isArray(folderId) ? undefined : answers[0]
  }

  #setFlag(flag: 'importing' | 'exporting', value: boolean) {
    runInAction(() => {
      this[flag] = value
    })
  }

  #copy() {
    const { spaceList, curWorkspace, allFolderList, selectFolderType } = this
    return { spaceList, curWorkspace, allFolderList, selectFolderType }
  }

  #showCopy() {
    const copy = readCopy()
    if (!copy) return
    this.selectFolderType = copy.selectFolderType as FolderListType
    this.#lists.workspaces.show({ all: copy.spaceList, current: copy.curWorkspace })
    this.#lists.folders.show(copy.allFolderList)
  }
}
