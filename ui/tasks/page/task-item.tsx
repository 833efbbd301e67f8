/*
 * Renders one task as a row of fixed height, with its cover, name, details, outcome, status and
 * menu. The parent passes the observable task record, and in batch mode also a shared selection,
 * which the checkbox reads and toggles by `batchId`. Clicks on the row body and the menu go to the
 * task actions together with the stores. Both components are MobX observers, so changes to the
 * record show up without new props.
 */
import { Badge, Checkbox, Progress, UnstyledButton } from '@mantine/core'
import { clamp } from 'es-toolkit'
import { Clock } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { describeError } from '../../common/errors/describe-error'
import { useStores } from '../../common/inject'
import type { FileTaskState, TaskStatus } from '../../common/task-types'
import { type TextPair, useText } from '../../common/texts'
import { ActionMenu, titleWhenCut } from '../../kit'
import { kindOf } from '../kinds'
import { TaskCover } from '../task-cover'
import { menuActionsOf, openTask } from './task-actions'
import { detailsOf } from './task-details'
import css from './task-item.module.css'
import type { TaskSelection } from './task-selection'

export const TASK_ITEM_HEIGHT_PX = 80

/**
 * The `Record` type demands an entry for each `TaskStatus`, so a new status does not compile until
 * it has a text and a color here.
 */
const STATUSES: Record<TaskStatus, { text: TextPair; color: string }> = {
  pending: { text: ['sivu732', '等待中'], color: 'orange' },
  processing: { text: ['sivu140', '进行中'], color: 'blue' },
  completed: { text: ['sivu142', '已完成'], color: 'green' },
  failed: { text: ['sivu143', '失败'], color: 'red' },
  paused: { text: ['sivu708', '已暂停'], color: 'gray' },
}

interface TaskItemProps {
  task: FileTaskState
  /** The names of plugins and services, by their ids. */
  names: ReadonlyMap<string, string>
  /** Set only in batch mode. */
  selection?: TaskSelection
}

export const TaskItem = observer(function TaskItem({ task, names, selection }: TaskItemProps) {
  const t = useText()
  const stores = useStores()
  const { batchId, fileData, status } = task
  // Uses `||`, since a stored task without a usable name is loaded with an empty string, which
  // `??` would let through.
  const name = fileData.name || t('sivu106', '未命名')
  // Outside batch mode this is false, and `data-selected` below then becomes undefined, so React
  // leaves the attribute out.
  const isSelected = selection?.batchIds.has(batchId) ?? false
  // The checkbox and the menu are siblings of the opener button, not children, so a click on them
  // does not also open the task.
  return (
    <article
      className={css.task}
      style={{ height: TASK_ITEM_HEIGHT_PX }}
      aria-label={name}
      data-selected={isSelected || undefined}
    >
      {selection && (
        <Checkbox
          className={css.above}
          aria-label={name}
          checked={isSelected}
          onChange={() => selection.toggle(batchId)}
        />
      )}
      <TaskCover file={fileData} coverUrl={task.coverUrl} />
      <UnstyledButton className={css.opener} onClick={() => openTask(task, stores)}>
        <span className={css.name}>
          <span className="sivu-title" {...titleWhenCut}>
            <span>{name}</span>
          </span>
          <Badge component="span" variant="light" color="gray">
            {t(...kindOf(task).label)}
          </Badge>
        </span>
        <span className={css.details} {...titleWhenCut}>
          {detailsOf(task, names, t).map((detail) => (
            <span key={detail}>{detail} </span>
          ))}
        </span>
      </UnstyledButton>
      <TaskOutcome task={task} />
      <div className={css.status}>
        <Badge
          variant="light"
          color={STATUSES[status].color}
          leftSection={status === 'pending' && <Clock size={12} />}
        >
          {t(...STATUSES[status].text)}
        </Badge>
      </div>
      <div className={css.above}>
        <ActionMenu actions={menuActionsOf(task, stores, t)} />
      </div>
    </article>
  )
})

/** The progress of a running task, or why it failed. */
const TaskOutcome = observer(function TaskOutcome({ task }: { task: FileTaskState }) {
  const t = useText()
  if (task.status === 'failed') {
    return (
      <div className={css.error} {...titleWhenCut}>
        {describeError(task.result)}
      </div>
    )
  }
  // Pending and completed tasks have no outcome line. A paused task keeps its bar, in a muted
  // color.
  if (task.status !== 'processing' && task.status !== 'paused') return null
  // Rounding down keeps 99.7 at 99%, so 100% appears only once it is reached. Values out of range
  // are cut: 130 gives 100 and -5 gives 0.
  const progress = clamp(Math.floor(task.progress), 0, 100)
  // A missing `parseType` counts as 0 and picks the first stage. Kinds without stages, or an index
  // past their end, give no label.
  const stage = kindOf(task).stages?.[task.parseType ?? 0]
  return (
    <div className={css.progress}>
      {stage && <small>{t(...stage)}</small>}
      <Progress
        aria-label={task.fileData.name}
        value={progress}
        color={task.status === 'paused' ? 'var(--ink-off)' : undefined}
        flex={1}
      />
      <span>{progress}%</span>
    </div>
  )
})
