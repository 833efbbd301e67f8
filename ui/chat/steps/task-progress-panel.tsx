/*
 * Shows the progress of an agent's steps as a header with a state, a count and a button to fold
 * the list below it. The panel picks one current step from the list: the folded header names it,
 * and the open list scrolls to it. All of this is derived from steps on each render, and only the
 * folding is kept as state. Because of memo, a changed list has to arrive as a new array.
 */
import { Badge } from '@mantine/core'
import { ChevronDown, ChevronUp } from 'lucide-react'
import { memo, useEffect, useRef, useState } from 'react'
import { type TextPair, useText } from '../../common/texts'
import { IconButton } from '../../kit'
import type { ChatTaskStep } from '../types'
import css from './task-progress-panel.module.css'

type Status = ChatTaskStep['status']

/**
 * The Record type requires an entry for each status, so a status added to ChatTaskStep does not
 * compile until it has a look here.
 */
const looks: Record<Status, { color: string; label: TextPair }> = {
  pending: { color: 'gray', label: ['sivu141', '待执行'] },
  running: { color: 'blue', label: ['sivu140', '进行中'] },
  completed: { color: 'green', label: ['sivu142', '已完成'] },
  error: { color: 'red', label: ['sivu143', '失败'] },
}

/** The steps of an agent while it writes an answer. Once folded, the panel stays folded as long as the chat is open. */
export const TaskProgressPanel = memo(function TaskProgressPanel({ steps }: { steps: ChatTaskStep[] }) {
  // React needs the same hooks on each render, so they must stay above the early return for an
  // empty list.
  const t = useText()
  const [isFolded, setFolded] = useState(false)
  // The last running step wins, then the last pending one, then the last of all. For completed,
  // pending, pending this is the third step. Only an empty list gives undefined.
  const current =
    steps.findLast(({ status }) => status === 'running') ??
    steps.findLast(({ status }) => status === 'pending') ??
    steps.at(-1)
  if (!current) return null

  // The badge describes the step named beside it when folded, and all steps when open. With
  // running, error it shows the running state when folded and the error when open.
  const status = isFolded ? current.status : aggregateOf(steps)
  const isRunning = steps.some((step) => step.status === 'running')
  const completed = steps.filter((step) => step.status === 'completed').length
  const Chevron = isFolded ? ChevronDown : ChevronUp
  return (
    <section className={css.panel} aria-label={t('sivu145', '任务进度')}>
      <header>
        <Dot status={status} isLive={isRunning} />
        <b>{t('sivu145', '任务进度')}</b>
        <span className={css.current} title={isFolded ? current.displayName : undefined}>
          {isFolded && current.displayName}
        </span>
        <StatusBadge status={status} />
        <small>{t('sivu146', '已完成 {{completed}}/{{total}}', { completed, total: steps.length })}</small>
        <IconButton
          size="sm"
          label={isFolded ? t('sivu147', '展开任务面板') : t('sivu148', '收起任务面板')}
          onClick={() => setFolded(!isFolded)}
        >
          <Chevron size={14} />
        </IconButton>
      </header>
      {!isFolded && <StepList steps={steps} current={current} />}
    </section>
  )
})

/** Scrolls to the current step. */
function StepList({ steps, current }: { steps: ChatTaskStep[]; current: ChatTaskStep }) {
  // Belongs to the row of the current step, which is found by identity, so current must be an
  // object from steps and not a copy.
  const row = useRef<HTMLLIElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls when another step becomes the current one
  useEffect(() => {
    // With "nearest" a row that is already in view does not move. The second ?. covers
    // environments without scrollIntoView, such as jsdom.
    row.current?.scrollIntoView?.({ block: 'nearest' })
  }, [current.id])
  return (
    <ol className={css.steps}>
      {steps.map((step) => (
        <li key={step.id} ref={step === current ? row : undefined} data-status={step.status}>
          <Dot status={step.status} isLive={step.status === 'running'} />
          <div className={css.words}>
            <span title={step.displayName}>{step.displayName}</span>
            {/* The notices of a subagent often only repeat its name. */}
            {step.displaySummary && step.summary !== step.name && (
              <small className={css.summary} title={step.displaySummary}>
                {step.displaySummary}
              </small>
            )}
          </div>
          <StatusBadge status={step.status} />
        </li>
      ))}
    </ol>
  )
}

/**
 * React would write false as data-live="false", so undefined is passed to leave the attribute out.
 */
const Dot = ({ status, isLive }: { status: Status; isLive: boolean }) => (
  <i className={css.dot} data-status={status} data-live={isLive || undefined} />
)

function StatusBadge({ status }: { status: Status }) {
  const t = useText()
  const { color, label } = looks[status]
  return (
    <Badge size="sm" variant="light" color={color}>
      {t(...label)}
    </Badge>
  )
}

/**
 * The order of the checks is the priority: one error outweighs running steps, and completed
 * remains only when no step has another state.
 */
function aggregateOf(steps: ChatTaskStep[]): Status {
  const has = (status: Status) => steps.some((step) => step.status === status)
  if (has('error')) return 'error'
  if (has('running')) return 'running'
  return has('pending') ? 'pending' : 'completed'
}
