/*
 * Keeps the chosen tab and the path inside its page, and passes both to the side column, the
 * breadcrumb and the page. A choice in the column and an event on the bus take the same way: they
 * set the tab, empty the path and raise a signal.
 */
import { useState } from 'react'
import { customEvents, useBusEvent } from '../../common/events'
import { Page, PageBoundary, type PathItem } from '../../kit'
import { findSettingTab } from './entries'
import type { SettingPageProps } from './page-props'
import { SettingBreadcrumb } from './setting-breadcrumb'
import css from './setting-panel.module.css'
import { SettingSideColumn } from './setting-side-column'

export interface SettingPanelProps {
  /** The first page. Later changes have no effect unless the panel gets another `key`. */
  initialTab?: string
  aiPluginId?: string
  agentServiceInitialView?: SettingPageProps['initialView']
  agentServiceId?: string
}

/** The settings: a column with the names of all pages, and beside it the chosen page below a breadcrumb. */
export function SettingPanel({
  initialTab = 'common',
  aiPluginId,
  agentServiceInitialView = 'list',
  agentServiceId,
}: SettingPanelProps) {
  const [tab, setTab] = useState(initialTab)
  const [path, setPath] = useState<PathItem[]>([])
  // Only a change of the number matters. A page that is chosen again keeps its key and stays
  // mounted, so this is what tells it to leave its inner view.
  const [resetSignal, setResetSignal] = useState(0)
  const switchTo = (value: string) => {
    setTab(value)
    // Without this the breadcrumb would still show the steps of the previous page.
    setPath([])
    setResetSignal((signal) => signal + 1)
  }
  useBusEvent(customEvents.preferenceChangeTabTo, ({ tab }) => {
    if (tab) switchTo(tab)
  })
  // An unknown name gives undefined: the column still works, but the page area stays empty.
  const shown = findSettingTab(tab)
  return (
    <div className={css.panel}>
      <SettingSideColumn tab={tab} onSelect={switchTo} />
      <div className={css.column}>
        <SettingBreadcrumb label={shown?.label} path={path} onReset={() => setPath([])} />
        <div className={css.page}>
          {shown && (
            <PageBoundary key={tab}>
              <Page
                code={shown.page}
                onPathChange={setPath}
                resetSignal={resetSignal}
                aiPluginId={aiPluginId}
                initialView={agentServiceInitialView}
                agentServiceId={agentServiceId}
              />
            </PageBoundary>
          )}
        </div>
      </div>
    </div>
  )
}
