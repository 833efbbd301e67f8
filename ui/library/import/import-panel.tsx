import { Progress } from '@mantine/core'
import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { AfterAMoment, IconButton } from '../../kit'
import { failureText } from '../failure-text'
import css from './import-panel.module.css'
import type { ImportJob } from './import-queue'

/** Of a large batch the files next in turn; the others would only be scrolled past. */
const SHOWN_JOBS = 50

/** How far the import is, as long as there is anything to tell: files on their way, and those that failed. */
export const ImportPanel = observer(() => {
  const t = useText()
  const { importQueue } = useStores().dataStore
  const { jobs, isRunning } = importQueue
  const open = jobs.filter((job) => job.error || !job.hasEnded)
  if (!open.length) return null

  const done = jobs.filter((job) => job.hasEnded).length
  const progress = jobs.reduce((sum, job) => sum + (job.hasEnded ? 100 : job.progress), 0) / jobs.length
  const title = isRunning
    ? t('sivu2310', '正在导入 {{done}} / {{total}}', { done, total: jobs.length })
    : t('sivu196', '导入失败')
  return (
    <AfterAMoment>
      <section className={css.panel} aria-label={title}>
        <header className={css.header}>
          <span role="status">{title}</span>
          <IconButton
            label={isRunning ? t('sivu17', '取消') : t('sivu2301', '关闭')}
            onClick={() => (isRunning ? importQueue.cancelAll() : importQueue.clear())}
          >
            <X size={16} />
          </IconButton>
        </header>
        {isRunning && <Progress value={progress} aria-label={title} />}
        <ul className={css.jobs}>
          {open.slice(0, SHOWN_JOBS).map((job) => (
            <JobRow key={job.id} job={job} />
          ))}
        </ul>
      </section>
    </AfterAMoment>
  )
})

const JobRow = observer(({ job }: { job: ImportJob }) => {
  const t = useText()
  return (
    <li className={css.job}>
      <div className={css.facts}>
        <span className={css.name} title={job.name}>
          {job.name}
        </span>
        {job.error && <span className={css.error}>{failureText(job.error)}</span>}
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
