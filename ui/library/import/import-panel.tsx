/*
 * Draws a list of the unfinished and failed imports, with buttons that cancel or clear them. The
 * jobs live in the queue; a delayed MobX autorun turns them into a plain summary, and the panel
 * draws from that summary instead of observing the queue. Each row observes its own job, so a
 * percent can change between two summaries.
 */
import { Progress } from '@mantine/core'
import { meanBy } from 'es-toolkit'
import { X } from 'lucide-react'
import { autorun } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { describeError } from '../../common/errors/describe-error'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { Delayed, IconButton } from '../../kit'
import css from './import-panel.module.css'
import type { ImportJob, ImportQueue } from './import-queue'

/** Of a large batch only the next files are shown. */
const MAX_SHOWN_JOBS = 20
const MAX_SHOWN_FAILURES = 50
/** Hundreds of jobs end in a second. Drawing each change would take longer than importing them. */
const REFRESH_INTERVAL_MS = 200

/** Shows the progress of running imports and the files that failed. Without either it shows nothing. */
export function ImportPanel() {
  const t = useText()
  const { importQueue } = useStores().dataStore
  const { shownJobs, done, total, progress } = useSummary(importQueue)
  if (!shownJobs.length) return null

  // Cancelled and failed jobs count as done. Once nothing is unfinished, the rows that remain can
  // only be failures, hence the other title and the closing button.
  const isRunning = done < total
  const title = isRunning
    ? t('sivu2310', '正在导入 {{done}} / {{total}}', { done, total })
    : t('sivu196', '导入失败')
  return (
    <Delayed>
      <section className={css.panel} aria-label={title}>
        <header className={css.header}>
          <span role="status">{title}</span>
          <IconButton
            label={isRunning ? t('sivu17', '取消') : t('sivu1335', '关闭')}
            onClick={() => (isRunning ? importQueue.cancelAll() : importQueue.clear())}
          >
            <X size={16} />
          </IconButton>
        </header>
        {isRunning && <Progress value={progress} aria-label={title} />}
        <ul className={css.jobs}>
          {shownJobs.map((job, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: all rows show other jobs at each refresh; mounting them anew is slow
            <JobRow key={index} job={job} />
          ))}
        </ul>
      </section>
    </Delayed>
  )
}

function useSummary(queue: ImportQueue) {
  const [summary, setSummary] = useState(() => summarize(queue))
  // The delay holds back the first run too, so the initial state above covers that time. Returning
  // the disposer of the autorun stops it when the panel unmounts.
  useEffect(() => autorun(() => setSummary(summarize(queue)), { delay: REFRESH_INTERVAL_MS }), [queue])
  return summary
}

function summarize({ jobs }: ImportQueue) {
  const failed = jobs.filter((job) => job.error).slice(0, MAX_SHOWN_FAILURES)
  const unfinished = jobs.filter((job) => !job.hasEnded)
  // Ended jobs count as 100 whatever their outcome, so failures don't hold the bar back: one done,
  // one failed, one at 40 and one waiting give (100 + 100 + 40 + 0) / 4 = 60.
  return {
    shownJobs: [...failed, ...unfinished.slice(0, MAX_SHOWN_JOBS)],
    done: jobs.length - unfinished.length,
    total: jobs.length,
    progress: meanBy(jobs, (job) => (job.hasEnded ? 100 : job.progress)),
  }
}

/**
 * Rows are keyed by position, so a mounted row may be handed another job and must keep no state of
 * its own.
 */
const JobRow = observer(({ job }: { job: ImportJob }) => {
  const t = useText()
  return (
    <li className={css.job}>
      <div className={css.facts}>
        <span className={css.name} title={job.name}>
          {job.name}
        </span>
        {job.error && <span className={css.error}>{describeError(job.error)}</span>}
      </div>
      {job.progress > 0 && !job.hasEnded && <span className={css.percent}>{job.progress} %</span>}
      {!job.hasEnded && (
        <IconButton
          size="xs"
          label={t('sivu2311', '取消导入 {{name}}', { name: job.name })}
          onClick={() => job.cancel()}
        >
          <X size={16} />
        </IconButton>
      )}
    </li>
  )
})
