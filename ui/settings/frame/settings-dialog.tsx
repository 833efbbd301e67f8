/*
 * Keeps the settings dialog closed until the event bus asks for it, then hands the wanted page to
 * the panel inside. The event payload, a counter of openings and the open flag are set together,
 * so one render shows the new page.
 */
import { useState } from 'react'
import { customEvents, type EventPayload, useBusEvent } from '../../common/events'
import { useText } from '../../common/texts'
import { Dialog } from '../../kit'
import { SettingPanel } from './setting-panel'
import css from './settings-dialog.module.css'

/** Opens on each `show:setting`, at the page that the event names. */
export function SettingsDialog() {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  const [{ tab, aiPluginId, agentServiceView, agentServiceId }, setWanted] = useState<
    EventPayload<'show:setting'>
  >({
    tab: 'common',
  })
  const [openings, setOpenings] = useState(0)
  useBusEvent(customEvents.showSetting, (wanted) => {
    setWanted(wanted)
    // The count is the panel's key: a new one mounts the panel afresh, so its initial props apply
    // even if the dialog is already open.
    setOpenings((count) => count + 1)
    setOpen(true)
  })
  return (
    <Dialog
      title={t('sivu191', '设置')}
      titleHidden
      width="clamp(720px, 70vw, 1200px)"
      height="85vh"
      classNames={{ body: css.body }}
      opened={isOpen}
      onClose={() => setOpen(false)}
    >
      <SettingPanel
        key={openings}
        initialTab={tab}
        aiPluginId={aiPluginId}
        agentServiceId={agentServiceId}
        agentServiceInitialView={tab === 'agentService' ? agentServiceView : undefined}
      />
    </Dialog>
  )
}
