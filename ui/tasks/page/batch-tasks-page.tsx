/*
 * Lists the tasks in three tabs, narrowed by the chosen kind. Each render reads the tasks from the
 * store, filters them by kind and splits them by status; the tab counts, the cards and the batch
 * buttons all draw on these lists. Batch mode is on exactly while `selection` holds an object,
 * which the buttons and the cards share. Leaving the mode discards that object, so the next one
 * starts with nothing carried over.
 */
import { Button, EmptyState, Select, Tabs } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useDeferredValue, useMemo, useState } from 'react'
import { useStores } from '../../common/inject'
import { useAgentServices } from '../../common/service-selector/agent-services'
import type { FileTaskState } from '../../common/task-types'
import { type TextPair, useText } from '../../common/texts'
import { EmptyShelf, SparseList } from '../../kit'
import { providerNames } from '../../plugins'
import { taskKinds } from '../kinds'
import { BatchButtons } from './batch-buttons'
import css from './batch-tasks-page.module.css'
import { TASK_ITEM_HEIGHT_PX, TaskItem } from './task-item'
import { TaskQueueStatsPopover } from './task-queue-stats-popover'
import { TaskSelection } from './task-selection'

type TaskTab = 'processing' | 'completed' | 'failed'

/**
 * Shares the value space of the task kinds in the select, so no kind may use this key.
 */
const ALL_KINDS = 'all'
const TABS: { name: TaskTab; text: TextPair; hint: TextPair }[] = [
  { name: 'processing', text: ['sivu140', '进行中'], hint: ['sivu336', '进行中的任务'] },
  { name: 'completed', text: ['sivu142', '已完成'], hint: ['sivu337', '已完成的任务'] },
  { name: 'failed', text: ['sivu143', '失败'], hint: ['sivu338', '失败的任务'] },
]

/** The page with all tasks. It doesn't read their progress, so that a progress report redraws only one card. */
export const BatchTasksPage = observer(function BatchTasksPage() {
  const t = useText()
  const { pluginStore, settingStore } = useStores()
  const { services } = useAgentServices()
  const { mainConfig } = pluginStore
  const { language } = settingStore.settings
  // The map is rebuilt only when one of its three inputs changes; on other renders the cards
  // receive the same object.
  const names = useMemo(
    () => providerNames({ mainConfig }, services, language),
    [mainConfig, services, language],
  )
  const [tab, setTab] = useState<TaskTab>('processing')
  const [kind, setKind] = useState(ALL_KINDS)
  /** Set only in batch mode. */
  const [selection, setSelection] = useState<TaskSelection>()
  // The kind filter comes before the grouping, so the counts on the tabs cover only the chosen
  // kind: with "tts" chosen, failed translations don't add to the failed tab.
  const lists = groupByTab(
    pluginStore.getAllFileTaskStates().filter(({ taskType }) => kind === ALL_KINDS || taskType === kind),
  )
  const kinds = [
    { value: ALL_KINDS, label: t('sivu320', '全部类型') },
    ...Object.entries(taskKinds).map(([value, { label }]) => ({ value, label: t(...label) })),
  ]

  // `keepMounted` is off, so only the open tab has its cards mounted.
  return (
    <Tabs className={css.page} value={tab} onChange={(name) => setTab(name as TaskTab)} keepMounted={false}>
      <Tabs.List className={css.tabs}>
        {TABS.map(({ name, text }) => (
          <Tabs.Tab key={name} value={name} className={css.tab}>
            {t(...text)}
            <sup>{lists[name].length}</sup>
          </Tabs.Tab>
        ))}
      </Tabs.List>
      <div className={css.tools} data-batch={selection && true}>
        <Select
          aria-label={t('sivu510', '任务类型')}
          data={kinds}
          value={kind}
          onChange={(value) => setKind(value ?? ALL_KINDS)}
          allowDeselect={false}
          maxDropdownHeight={360}
          w={160}
        />
        <TaskQueueStatsPopover />
        {selection && (
          <BatchButtons selection={selection} tasks={lists[tab]} canCancel={tab === 'processing'} />
        )}
        <Button onClick={() => setSelection(selection ? undefined : new TaskSelection())}>
          {selection ? t('sivu342', '退出批量操作') : t('sivu343', '批量操作')}
        </Button>
      </div>
      {TABS.map(({ name, hint }) => (
        <Tabs.Panel key={name} value={name} className={css.list}>
          <TaskCards tasks={lists[name]} names={names} emptyHint={hint} selection={selection} />
        </Tabs.Panel>
      ))}
    </Tabs>
  )
})

interface TaskCardsProps {
  tasks: FileTaskState[]
  /**
   * Names of plugins and services by id, for the cards to look up.
   */
  names: ReadonlyMap<string, string>
  emptyHint: TextPair
  /**
   * Absent outside batch mode.
   */
  selection?: TaskSelection
}

/**
 * The empty notice depends on the deferred list, not on `tasks`, so it always agrees with the
 * cards drawn beside it and doesn't show over old ones.
 */
function TaskCards({ tasks, names, emptyHint, selection }: TaskCardsProps) {
  const t = useText()
  // A large batch replaces every visible card. As a deferred update they are drawn without blocking the window.
  const shown = useDeferredValue(tasks)
  return (
    <>
      <SparseList items={shown} rowHeight={TASK_ITEM_HEIGHT_PX}>
        {(task) => <TaskItem key={task.batchId} task={task} names={names} selection={selection} />}
      </SparseList>
      {!shown.length && (
        <EmptyState
          className={css.empty}
          icon={<EmptyShelf />}
          title={t('sivu339', '暂无任务')}
          description={t(...emptyHint)}
        />
      )}
    </>
  )
}

/**
 * Puts each task in exactly one tab. Any status other than completed or failed, such as paused,
 * falls under processing, so a new status would appear there as well. The processing tasks keep
 * the order they came in.
 */
function groupByTab(tasks: FileTaskState[]): Record<TaskTab, FileTaskState[]> {
  // Latest change first: a task updated at 200 comes before one updated at 100. `filter` returns a
  // new array, so the sort leaves the caller's list alone.
  const finished = (status: TaskTab) =>
    tasks.filter((task) => task.status === status).sort((a, b) => b.updatedAt - a.updatedAt)
  return {
    processing: tasks.filter(({ status }) => status !== 'completed' && status !== 'failed'),
    completed: finished('completed'),
    failed: finished('failed'),
  }
}
