/*
 * Shows the current version with a button that asks for an update check over the event bus, and
 * learns the result from the bus as well. The button stays busy between the two events. Apart from
 * that, a silent check on mount decides whether the button carries a red dot.
 */
import { Button, Indicator } from '@mantine/core'
import { useEffect, useState } from 'react'
import { eventBus, useBusEvent } from '../../common/events'
import { useText } from '../../common/texts'
import { updateManager } from '../../common/update-manager'
import { FormRow, toast } from '../../kit'
import css from './setting-general.module.css'

/**
 * Starts a check for updates. The update dialog runs the check, and opens if it finds a release. A copy that has nowhere to
 * get releases from only shows its version.
 */
export function UpdateRow({ version }: { version: string }) {
  const t = useText()
  const [isChecking, setChecking] = useState(false)
  const [isUpdateKnown, setUpdateKnown] = useState(false)
  // A copy of the manager's value at mount; it does not follow later changes, so the handler below
  // reads it again after each check.
  const [hasReleases, setHasReleases] = useState(updateManager.hasReleases)
  useEffect(() => {
    updateManager
      .silentCheckForUpdates()
      .then(setUpdateKnown, (error) => console.warn('The updater did not reply:', error))
  }, [])
  // Any status ends the busy state. Only the two named ones do more: no update brings a message,
  // an available one brings the dot.
  useBusEvent('check:update:done', (status) => {
    setChecking(false)
    setHasReleases(updateManager.hasReleases)
    if (status === 'update-not-available') toast.success(t('sivu931', '已是最新版本'))
    if (status === 'update-available') setUpdateKnown(true)
  })
  const check = () => {
    setChecking(true)
    eventBus.emit('update:available', null)
  }
  return (
    <FormRow label={t('sivu752', '版本更新')}>
      <div className={css.setting}>
        <span>{t('sivu929', '当前版本: v{{version}}', { version })}</span>
        {hasReleases && (
          <Indicator color="red" size={8} disabled={!isUpdateKnown}>
            <Button
              loading={isChecking}
              title={isUpdateKnown ? t('sivu2435', '有可用更新') : undefined}
              onClick={check}
            >
              {t('sivu930', '检查更新')}
            </Button>
          </Indicator>
        )}
      </div>
    </FormRow>
  )
}
