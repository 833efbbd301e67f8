/*
 * Shows how far a running video export has come, with a button that asks for its cancellation.
 */
import { Button, Progress } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useText } from '../../../common/texts'
import type { RunningExport } from '../../session/media-job'
import css from './export.module.css'

export const ExportProgressBar = observer(({ running }: { running: RunningExport }) => {
  const t = useText()
  // The button calls cancel without its object, so an implementation has to bind it, as
  // VideoExport does with an arrow function.
  const { progress, isCancelling, cancel } = running
  const label = isCancelling ? t('sivu627', '正在取消导出...') : t('sivu628', '正在导出视频...')
  return (
    <div className={css.running}>
      {label}
      <Progress aria-label={label} value={progress} flex={1} />
      <small>{Math.round(progress)}%</small>
      <Button variant="subtle" size="compact-sm" mr={-8} disabled={isCancelling} onClick={cancel}>
        {t('sivu17', '取消')}
      </Button>
    </div>
  )
})
