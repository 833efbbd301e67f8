/*
 * Draws the tabbed panel and decides which pane is in front. The current document determines which
 * panes are offered, and each of those receives it as a prop. The choice of a pane is local state,
 * set by a click on a tab or by useShownOn when a matching event arrives on the bus. Whether the
 * panel is open and how wide it is belong to the parent, which hears of the user's wishes through
 * onToggle and onResize.
 */
import { Tabs } from '@mantine/core'
import { PanelRight } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useEffectEvent, useState } from 'react'
import { cn } from '../../common/class-names'
import { type EventName, eventBus } from '../../common/events'
import { useStores } from '../../common/inject'
import { AISidebarWidth } from '../../common/layout'
import { panelRoom } from '../../common/panel-room'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { IconButton, PageBoundary, SidebarResizer } from '../../kit'
import type { AIPane } from './ai-panes'
import css from './ai-sidebar.module.css'
import { useCurrentDocument } from './current-document'

interface AISidebarProps {
  panes: AIPane[]
  /**
   * When false, the outer element shrinks to 0 and becomes inert, while the tabs inside keep the
   * full width and stay mounted.
   */
  sidebarOpen: boolean
  width: number
  onToggle(): void
  onResize(width: number): void
}

/** The panel at the right of a document. It shows the panes for the document of the active tab. */
export const AISidebar = observer(({ panes, sidebarOpen, width, onToggle, onResize }: AISidebarProps) => {
  const t = useText()
  const stores = useStores()
  const file = useCurrentDocument()
  const [chosen, choose] = useState<string | null>(null)
  const offered = panes.filter(({ isOffered }) => isOffered?.(file, stores) ?? true)
  // The choice outlives a document that doesn't offer it: with 'subtitle' chosen, a PDF shows the
  // first offered pane, and returning to the video shows the subtitles again.
  const active = offered.find(({ name }) => name === chosen) ?? offered[0]
  // This gets all panes, not just the offered ones, so an event can choose a pane that appears
  // only once a document offers it.
  useShownOn(panes, file, choose)
  return (
    <aside
      id="ai-sidebar"
      className={cn(css.place, 'handle-click')}
      style={{ width: sidebarOpen ? width : 0 }}
      inert={!sidebarOpen}
    >
      <Tabs
        className={css.panel}
        style={{ width }}
        value={active?.name ?? null}
        onChange={choose}
        keepMounted
        keepMountedMode="display-none" // Hidden panes still receive their events.
      >
        <Tabs.List className={css.tabs}>
          {offered.map(({ name, icon: Icon, text }) => (
            <Tabs.Tab key={name} value={name} leftSection={<Icon size={16} />}>
              {t(...text)}
            </Tabs.Tab>
          ))}
        </Tabs.List>
        <IconButton
          id="sidebarToggle"
          label={t('sivu2308', '隐藏侧面板')}
          className={css.toggle}
          onClick={onToggle}
        >
          <PanelRight size={16} />
        </IconButton>
        {offered.map(({ name, component: Pane }) => (
          <Tabs.Panel key={name} value={name} className={css.pane}>
            <PageBoundary>
              <Pane file={file} />
            </PageBoundary>
          </Tabs.Panel>
        ))}
      </Tabs>
      <SidebarResizer dir="rtl" minWidth={AISidebarWidth} onResize={onResize} />
    </aside>
  )
})

/** Brings a pane to the front on its events, unless they concern a document other than the shown one. */
function useShownOn(panes: AIPane[], file: LibraryFileRecord | undefined, show: (name: string) => void) {
  // An effect event sees the latest file, so the listeners need not be registered again whenever
  // the document changes.
  const showPane = useEffectEvent((name: string, payload: unknown) => {
    // A payload that is null or lacks a fileId counts as meant for the shown document. With 'pdf'
    // shown, {} passes and { fileId: 'other' } is dropped.
    const { fileId = file?.fileId } = (payload ?? {}) as { fileId?: string }
    if (fileId !== file?.fileId) return
    show(name)
    if (panelRoom.isFolded('sidePanel')) panelRoom.request('sidePanel')
  })
  useEffect(() => {
    // The listeners are kept in a list because off must get the same function that on received.
    const listeners = panes.flatMap(({ name, shownOn = [] }) =>
      shownOn.map((event) => ({ event, listener: (payload: unknown) => showPane(name, payload) })),
    )
    for (const { event, listener } of listeners) eventBus.on<EventName>(event, listener)
    return () => {
      for (const { event, listener } of listeners) eventBus.off<EventName>(event, listener)
    }
  }, [panes])
}
