/*
 * Shows the state of an `UpdateFlow` as a dialog and passes the user's clicks back to it.
 * `Updater` creates and starts the flow, and renders nothing until its state is open. Then an
 * error in the state leads to `Failure`, and otherwise `Offer` picks its buttons by the current
 * step. No component keeps update state of its own: a click calls the flow, the flow changes its
 * state, and the observers render again.
 */
import { Button, Group, Progress, Stack } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { openOutsideLink } from '../../common/outside-links'
import { useText } from '../../common/texts'
import { type UpdateError, updateManager } from '../../common/update-manager'
import { Dialog } from '../../kit'
import { describeUpdateError } from './error-texts'
import { ReleaseNotes } from './release-notes'
import { UpdateFlow } from './update-flow'
import css from './updater.module.css'

/** Checks for a release when the window starts, and opens a dialog if there is one. */
export const Updater = observer(function Updater() {
  const t = useText()
  // The initializer function runs only for the first render, so one flow lasts as long as the
  // component. Creating it directly in the body would make a new one for each render and lose the
  // progress.
  const [flow] = useState(() => new UpdateFlow(updateManager))
  // If `start` returns a function, React calls it as the cleanup on unmount. The flow never
  // changes, so it isn't started again by later renders.
  useEffect(() => flow.start(), [flow])
  const { isOpen, version, error } = flow.state
  // The dialog is mounted only while open, so that it covers the settings from which it may have been opened.
  if (!isOpen) return null
  // Only an error that brings an address gets the title for a manual download. Other errors keep
  // the usual title.
  const title = error?.downloadUrl ? t('sivu751', '手动下载') : t('sivu752', '版本更新')
  return (
    <Dialog opened width={520} title={title} onClose={flow.close}>
      <Stack gap={12}>
        <p className={css.hint}>{t('sivu753', '当前版本：{{version}}', { version })}</p>
        {error ? <Failure flow={flow} error={error} /> : <Offer flow={flow} />}
      </Stack>
    </Dialog>
  )
})

const Offer = observer(function Offer({ flow }: { flow: UpdateFlow }) {
  const t = useText()
  const { info, step, percent } = flow.state
  // Installing counts as downloaded, so the hint and the button stay in place while the button
  // shows that it is loading. Mantine disables a loading button, which keeps a second click from
  // calling `install` again.
  const isDownloaded = step === 'downloaded' || step === 'installing'
  return (
    <>
      <b className={css.headline}>
        {t('sivu754', '发现新版本 {{version}}', { version: info?.version ?? '' })}
      </b>
      {info?.releaseNotes && (
        <div className={css.notes}>
          <ReleaseNotes html={info.releaseNotes} />
        </div>
      )}
      {step === 'downloading' && <Progress value={percent} aria-label={t('sivu756', '下载更新')} />}
      {isDownloaded && (
        <p className={css.hint}>{t('sivu2785', 'Sivu 将关闭，安装新版本后自动重新打开，可能需要几分钟。')}</p>
      )}
      <Group justify="flex-end">
        {step === 'offered' && (
          <Button variant="filled" onClick={flow.download}>
            {t('sivu756', '下载更新')}
          </Button>
        )}
        {step === 'downloading' && (
          <Button color="red" onClick={flow.cancelDownload}>
            {t('sivu757', '取消下载')}
          </Button>
        )}
        {isDownloaded && (
          <Button variant="filled" loading={step === 'installing'} onClick={flow.install}>
            {t('sivu755', '安装更新')}
          </Button>
        )}
      </Group>
    </>
  )
})

/**
 * This is no observer: it shows another error because `Updater` reads the state and passes the new
 * one.
 */
function Failure({ flow, error }: { flow: UpdateFlow; error: UpdateError }) {
  const t = useText()
  const [message, details] = describeUpdateError(error)
  // The two are independent, so there can be a retry, a download, both or neither. Cancel is there
  // in each case.
  const { canRetry, downloadUrl } = error
  return (
    <>
      <b role="alert" className={css.failure}>
        {message}
      </b>
      <p className={css.details}>{details}</p>
      <Group justify="flex-end" gap={8}>
        <Button onClick={flow.close}>{t('sivu17', '取消')}</Button>
        {canRetry && <Button onClick={flow.retry}>{t('sivu331', '重试')}</Button>}
        {downloadUrl && (
          <Button variant="filled" onClick={() => openOutsideLink(downloadUrl)}>
            {t('sivu751', '手动下载')}
          </Button>
        )}
      </Group>
    </>
  )
}
