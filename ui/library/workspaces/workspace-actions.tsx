// The actions for workspaces, with their confirmations and error messages.
import { Text } from '@mantine/core'
import { useMemo } from 'react'
import { host, type Sivu } from '../../common/host'
import { generatepid } from '../../common/ids'
import { useStores } from '../../common/inject'
import { storeMessage } from '../../common/texts'
import type { WorkspaceRecord } from '../../common/types'
import { confirm, toast } from '../../kit'
import type { WorkspaceStore } from '../stores'
import { translateWorkspaceBackendMessage } from './workspace-messages'

/** The fields of a workspace that the user can edit. */
export type WorkspaceDraft = Pick<WorkspaceRecord, 'name' | 'path' | 'icon' | 'describe'>

/**
 * Puts questions and notices around the calls of the workspace store. The public methods are arrow
 * functions, so that components can take them out of the object, as in `const { create } =
 * useWorkspaceActions()`, without losing `this`. Tests pass their own host as the second argument.
 */
export class WorkspaceActions {
  constructor(
    private readonly workspaces: WorkspaceStore,
    private readonly sivu: Pick<Sivu, 'file' | 'openFolderDialog'> = host,
  ) {}

  /**
   * The folder is checked before anything else, even for the current workspace, so a missing one
   * leads to the offer of removal in either case. Running jobs are cancelled only after the user
   * has agreed. If the user declines, the jobs and the current workspace stay as they are.
   */
  switchTo = async (workspace: WorkspaceRecord) => {
    if (!(await this.sivu.file.pathExist(workspace.path))) {
      await this.#offerRemoval(workspace)
      return
    }
    if (workspace.workspaceId === this.workspaces.curWorkspace?.workspaceId) return
    if (this.workspaces.hasJobs && !(await this.#offerToCancelJobs())) return
    try {
      await this.workspaces.selectCurrentWorkspace(workspace)
    } catch (error) {
      reportFailure(storeMessage('sivu2305', '无法打开'), error)
    }
  }

  /** Creates a library in the chosen folder and opens it. Returns false on failure, with a notice titled `failure`. */
  create = async (draft: WorkspaceDraft, failure: string): Promise<boolean> => {
    const workspaceId = generatepid()
    // Taken before the request, because the new workspace is recognized afterwards as the one
    // whose id is not in this set. If the list held `work` and `study` and now also has `x9`, then
    // `x9` is opened.
    const earlierIds = new Set(this.workspaces.spaceList.map((one) => one.workspaceId))
    try {
      // A failure arrives either as an answer without success, for example when the folder already
      // has a workspace, or as a thrown error. No answer at all counts as success.
      const answer = await this.workspaces.createWorkspace({ ...draft, workspaceId, isCurrent: true })
      if (answer && !answer.success) {
        const message = translateWorkspaceBackendMessage(storeMessage, answer.message)
        toast.error(failure, message + (answer.existWorkspace?.name ?? ''))
        return false
      }
    } catch (error) {
      reportFailure(failure, error)
      return false
    }
    // The id may differ from ours: a library that exists already keeps the id that its documents carry.
    const created = this.workspaces.spaceList.find((one) => !earlierIds.has(one.workspaceId))
    // The result stays true even if the user refuses to cancel the jobs or the opening fails,
    // because the workspace has been created by then.
    if (created) await this.switchTo(created)
    return true
  }

  /**
   * Saves through the same store method as `create`, but with the id of the existing record. The
   * draft is spread last, so its fields win and all others are kept: a draft of only `name` leaves
   * `path` and `icon` unchanged.
   */
  change = async (
    workspace: WorkspaceRecord,
    draft: Partial<WorkspaceDraft & Pick<WorkspaceRecord, 'webdavConfig'>>,
  ) => {
    try {
      await this.workspaces.createWorkspace({ ...workspace, ...draft })
    } catch (error) {
      reportFailure(storeMessage('sivu243', '保存失败'), error)
    }
  }

  /** Deletes the library from the disk after the user has confirmed it. */
  remove = async (
    workspace: WorkspaceRecord,
    question = {
      title: storeMessage('sivu210', '确定要这样操作吗?'),
      text: storeMessage('sivu5351', '此操作无法撤销，该工作空间中的所有文档、笔记和文件夹都将被永久删除。'),
    },
  ) => {
    // The name and the path are shown even when a caller passes its own question, so that the user
    // can see which library is meant.
    const isSure = await confirm({
      title: question.title,
      text: (
        <>
          <Text fw={600}>{workspace.name}</Text>
          <Text size="xs" c="dimmed" mb={12} style={{ overflowWrap: 'anywhere' }}>
            {workspace.path}
          </Text>
          {question.text}
          {workspace.isAdded && (
            <Text inherit fw={600} mt={12}>
              {storeMessage('sivu5463', '添加该空间时，这个资料库已经存在。删除后，其他使用者也会失去它。')}
            </Text>
          )}
        </>
      ),
      action: storeMessage('sivu18', '删除'),
    })
    if (isSure) await this.#delete(workspace)
  }

  async #offerToCancelJobs(): Promise<boolean> {
    const isWanted = await confirm({
      title: storeMessage('sivu213', '切换工作空间'),
      text: storeMessage('sivu214', '切换空间后，正在运行的任务将被取消。确定要切换吗？'),
      action: storeMessage('sivu220', '确认'),
    })
    // Happens before the caller goes on to select the other workspace.
    if (isWanted) this.workspaces.cancelJobs()
    return isWanted
  }

  async #offerRemoval(workspace: WorkspaceRecord) {
    const isWanted = await confirm({
      title: storeMessage('sivu194', '文件夹不存在'),
      text: storeMessage('sivu212', '该工作空间的文件夹路径不存在，是否要删除这个工作空间？'),
      action: storeMessage('sivu18', '删除'),
    })
    if (isWanted) await this.#delete(workspace)
  }

  /**
   * Does not ask, so each caller must have the user's consent first.
   */
  async #delete(workspace: WorkspaceRecord) {
    try {
      await this.workspaces.deleteWorkspace(workspace)
    } catch (error) {
      reportFailure(storeMessage('sivu2318', '无法移除'), error)
    }
  }

  /** Adds the content of a package or of another library to the workspace. */
  importInto = async (workspace: WorkspaceRecord) => {
    const title = storeMessage('sivu196', '导入失败')
    try {
      const { success, message } = await this.workspaces.importWorkspace(workspace)
      // There are three outcomes: success, a refusal with a message, and a refusal without one.
      // The last stays silent, as when the user has cancelled the dialog.
      if (success) toast.success(storeMessage('sivu195', '导入成功'))
      else if (message) toast.error(title, translateWorkspaceBackendMessage(storeMessage, message))
    } catch (error) {
      reportFailure(title, error)
    }
  }

  exportPackage = async (workspace: WorkspaceRecord) => {
    try {
      const { success, path } = await this.workspaces.exportWorkspace(workspace)
      // Without success the user has cancelled the dialog, which needs no notice.
      if (success)
        toast.success(storeMessage('sivu5', '导出成功'), `${storeMessage('sivu197', '导出路径')}: ${path}`)
    } catch (error) {
      reportFailure(storeMessage('sivu6', '导出失败'), error)
    }
  }

  openFolder = async ({ path }: WorkspaceRecord) => {
    if (!(await this.sivu.openFolderDialog(path))) toast.error(storeMessage('sivu194', '文件夹不存在'))
  }
}

/**
 * Returns the same object on each render as long as the store is the same, so its methods are
 * stable as props or dependencies.
 */
export function useWorkspaceActions(): WorkspaceActions {
  const { workspaceStore } = useStores()
  return useMemo(() => new WorkspaceActions(workspaceStore), [workspaceStore])
}

/**
 * The title must be translated already. The error is also logged, which keeps its stack.
 */
function reportFailure(title: string, error: unknown) {
  console.error(title, error)
  toast.error(title, error)
}
