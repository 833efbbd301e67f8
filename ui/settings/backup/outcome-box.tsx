/*
 * Shows how a backup action ended, with an icon, a title, and the counts and lines that came with
 * the outcome.
 */
import { CircleAlert, CircleCheck, TriangleAlert } from 'lucide-react'
import { useText } from '../../common/texts'
import type { Outcome } from './outcome'
import css from './setting-backup.module.css'

const icons = { done: CircleCheck, partial: TriangleAlert, failed: CircleAlert }

export function OutcomeBox({ outcome: { status, text, lines, summary } }: { outcome: Outcome }) {
  const t = useText()
  const Icon = icons[status]
  // Text is either ready to show or a pair still to be translated.
  const message = typeof text === 'string' ? text : t(...text)
  // A partial outcome has no general title, so its message moves up and the paragraph below is
  // left out.
  const title = { done: t('sivu996', '备份成功'), partial: message, failed: t('sivu114', '错误') }[status]
  return (
    <div className={css.outcome} data-status={status} role={status === 'done' ? 'status' : 'alert'}>
      <Icon size={16} />
      <div>
        <b>{title}</b>
        {title !== message && <p>{message}</p>}
        <Count
          label={t('sivu997', '处理工作空间')}
          done={summary?.processedWorkspaces}
          total={summary?.totalWorkspaces}
        />
        <Count label={t('sivu998', '处理文件')} done={summary?.processedFiles} total={summary?.totalFiles} />
        {!!lines?.length && <p className={css.lines}>{lines.join('\n')}</p>}
      </div>
    </div>
  )
}

/**
 * Shows nothing without a `done` value, but does show 0. If the total is missing, `done` stands
 * in: 3 gives `3 / 3`.
 */
function Count({ label, done, total = done }: { label: string; done?: number; total?: number }) {
  return done === undefined ? null : <p>{`${label}: ${done} / ${total}`}</p>
}
