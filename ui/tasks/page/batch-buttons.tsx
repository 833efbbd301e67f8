/*
 * Resolves the selected ids to their current tasks and runs one action on all of them at once,
 * then shows a tally and empties the selection. Cancelling goes to the active tasks among them,
 * deleting to every selected one, and both pass through `runBatchTaskAction`. They share `isBusy`,
 * so both buttons show as loading until the slowest task has settled.
 */
import { Button } from '@mantine/core'
import { CircleX, Trash2 } from 'lucide-react'
import { runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useStores } from '../../common/inject'
import { type FileTaskState, isTaskActive } from '../../common/task-types'
import { useText } from '../../common/texts'
import { toast } from '../../kit'
import type { TaskSelection } from './task-selection'

interface BatchButtonsProps {
  /**
   * The page gives this same object to the cards, so changes made here are meant for their
   * selection as well.
   */
  selection: TaskSelection
  /** The tasks of the tab that is shown. */
  tasks: FileTaskState[]
  /**
   * False hides the cancel button. When true, the button still needs a selected task to appear and
   * an active one to be enabled.
   */
  canCancel: boolean
}

/** The buttons that act on all selected tasks. */
export const BatchButtons = observer(function BatchButtons({
  selection,
  tasks,
  canCancel,
}: BatchButtonsProps) {
  const t = useText()
  const { pluginStore } = useStores()
  const [isBusy, setBusy] = useState(false)
  // An id whose task no longer exists becomes an empty array, which `flatMap` drops: ids a and b
  // with b deleted leave just the task of a.
  const selected = [...selection.batchIds].flatMap((batchId) => pluginStore.getFileTaskState(batchId) ?? [])
  const active = selected.filter(isTaskActive)
  // One summary for all tasks replaces the notice for each of them.
  const cancel = (batchId: string) => pluginStore.cancelFileTask(batchId, { silent: true })

  async function runBatchTaskAction(
    action: string,
    targets: FileTaskState[],
    run: (batchId: string) => unknown,
  ) {
    setBusy(true)
    // All tasks are cancelled together. If each cancel were awaited, the next selected task would start in the free slot.
    const outcomes = await Promise.allSettled(
      runInAction(() => targets.map(async ({ batchId }) => run(batchId))),
    )
    // The `async` wrapper around `run` turns even a synchronous throw into a rejection, so one
    // failing task neither stops the others nor escapes the count.
    const failures = outcomes.filter((outcome) => outcome.status === 'rejected')
    for (const { reason } of failures) console.error(`"${action}" failed for a task:`, reason)
    // Five targets with two rejections give success 3 and fail 2. Both toasts then appear with the
    // same summary.
    const counts = { action, success: outcomes.length - failures.length, fail: failures.length }
    const summary = t('sivu333', '{{action}}成功{{success}}个，失败{{fail}}个', counts)
    if (counts.success) toast.success(t('sivu332', '批量操作成功'), summary)
    if (counts.fail) toast.error(t('sivu334', '批量操作部分失败'), summary)
    selection.clear()
    setBusy(false)
  }

  return (
    <>
      <Button
        variant="subtle"
        onClick={() =>
          selection.isAll ? selection.clear() : selection.selectAll(tasks.map(({ batchId }) => batchId))
        }
      >
        {selection.isAll ? t('sivu345', '取消全选') : t('sivu22', '全选')}
      </Button>
      {canCancel && selected.length > 0 && (
        <Button
          variant="subtle"
          leftSection={<CircleX size={16} />}
          disabled={!active.length}
          loading={isBusy}
          onClick={() => runBatchTaskAction(t('sivu17', '取消'), active, cancel)}
        >
          {t('sivu340', '批量取消')}
        </Button>
      )}
      <Button
        variant="subtle"
        color="red"
        leftSection={<Trash2 size={16} />}
        disabled={!selected.length}
        loading={isBusy}
        onClick={() => runBatchTaskAction(t('sivu18', '删除'), selected, pluginStore.deleteFileTask)}
      >
        {t('sivu341', '批量删除')}
      </Button>
    </>
  )
})
