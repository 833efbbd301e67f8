/*
 * Shows the progress of a job as a ring around a cross, and cancels the job on a click.
 */
import { RingProgress } from '@mantine/core'
import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import type { MediaJob } from '../session/media-job'

/** Replaces the translate button while a translation runs. The ring fills as texts arrive. */
export const CancelTranslation = observer(({ job }: { job: MediaJob }) => {
  const t = useText()
  // Rounds down, so 99.8 reads 99% and the label doesn't claim 100% before the job gets there.
  // Label and ring use the same number.
  const progress = Math.floor(job.progress)
  return (
    <IconButton label={`${t('sivu612', '取消翻译')} (${progress}%)`} onClick={job.cancel}>
      <RingProgress
        size={24}
        thickness={2}
        sections={[{ value: progress, color: 'var(--running)' }]}
        label={<X size={12} style={{ display: 'block', margin: 'auto' }} />}
      />
    </IconButton>
  )
})
