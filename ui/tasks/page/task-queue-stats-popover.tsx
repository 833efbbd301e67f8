/*
 * Shows a button that opens a small table of waiting and running tasks. The numbers come from the
 * plugin store and are read inside the observer `QueueStats`, so a change in the queue renders the
 * table and not the popover around it.
 */
import { Button, Popover } from '@mantine/core'
import { sumBy } from 'es-toolkit'
import { Clock, Play } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import type { TaskType } from '../../common/task-types'
import { useText } from '../../common/texts'
import { taskKinds } from '../kinds'
import css from './task-queue-stats-popover.module.css'

/** The kinds with a row of their own. The others are included only in the total. */
const LISTED_KINDS: TaskType[] = ['translate', 'toMd', 'tts', 'ocr', 'summary']

export function TaskQueueStatsPopover() {
  const t = useText()
  return (
    <Popover position="bottom-end" width={248} offset={12} trapFocus returnFocus>
      <Popover.Target>
        <Button>{t('sivu344', '任务状态')}</Button>
      </Popover.Target>
      <Popover.Dropdown>
        <QueueStats />
      </Popover.Dropdown>
    </Popover>
  )
}

const QueueStats = observer(function QueueStats() {
  const t = useText()
  const stats = useStores().pluginStore.getTaskQueueStats()
  // Sums over every kind in the stats, so one waiting `linkParse` task gives a total of 1 without
  // a row of its own.
  const total = {
    label: t('sivu720', '总计'),
    waiting: sumBy(Object.values(stats), ({ waiting }) => waiting),
    processing: sumBy(Object.values(stats), ({ processing }) => processing),
  }
  // Kinds with nothing waiting or running are dropped. The rest keep the order of `LISTED_KINDS`.
  const kinds = LISTED_KINDS.map((type) => ({ label: t(...taskKinds[type].label), ...stats[type] })).filter(
    ({ waiting, processing }) => waiting || processing,
  )
  const [waitingText, processingText] = [t('sivu732', '等待中'), t('sivu140', '进行中')]
  // The "no tasks" text depends on the total, not on the rows, so it stays hidden while only
  // unlisted kinds are busy.
  return (
    <div className={css.queue}>
      <h2>{t('sivu719', '任务队列状态')}</h2>
      {[total, ...kinds].map(({ label, waiting, processing }) => (
        <div key={label}>
          {label}
          <span>
            <Clock size={14} role="img" aria-label={waitingText} /> {waiting}
          </span>
          <span>
            <Play size={14} role="img" aria-label={processingText} /> {processing}
          </span>
        </div>
      ))}
      {!total.waiting && !total.processing && <p>{t('sivu339', '暂无任务')}</p>}
      <footer>
        <span>
          <Clock size={12} /> {waitingText}
        </span>
        <span>
          <Play size={12} /> {processingText}
        </span>
      </footer>
    </div>
  )
})
