import { useMediaQuery } from '@mantine/hooks'
import { observer } from 'mobx-react-lite'
import { useCallback, useEffect, useLayoutEffect, useState } from 'react'
import { customEvents, eventBus, useBusEvent } from '../../common/events'
import { AISidebarWidth, finishSlides, SidebarWidth } from '../../common/layout'
import { type PanelName, panelRoom } from '../../common/panel-room'
import { storeMessage } from '../../common/texts'
import { PageBoundary, SidebarFrame, toast } from '../../kit'
import { ImportPanel, SessionNotice } from '../../library'
import { tabsStore } from '../../navigation'
import { useTranslateWindow } from '../../translation'
import { useDeepLinks } from '../deep-link'
import { AppSidebar } from '../sidebar/app-sidebar'
import { KeepAliveArea } from '../tabs/keep-alive-area'
import { PageTabs } from '../tabs/page-tabs'
import { ReportBug } from '../update/report-bug'
import { Updater } from '../update/updater'
import { aiPanes } from './ai-panes'
import { AISidebar } from './ai-sidebar'
import { LayoutProvider } from './layout-context'
import css from './main-layout.module.css'
import { NavActions } from './nav-actions'
import { ReaderContainers } from './reader-containers'

/** A constant element, so that a change of the page does not redraw the sidebar. */
const sidebar = (
  <PageBoundary>
    <AppSidebar />
  </PageBoundary>
)

/** The frame of the window: the sidebar, the title bar with the tabs, the page below it, and the panel beside that. */
export const MainLayout = observer(() => {
  const isNarrow = useNarrowWindow()
  const [isSidebarOpen, setSidebarOpen] = useSidebar(isNarrow)
  const isDocument = tabsStore.activeTab ? !tabsStore.activeTab.isMenu : false
  const hasPanel = isDocument && aiPanes.length > 0
  const [panelWidth, setPanelWidth] = useState(AISidebarWidth)
  // The side panel opens by itself only beside documents. The wiki has a panel of its own.
  const isBesideFile = Boolean(tabsStore.activeTab?.fileId)
  const [isPanelOpen, setPanelOpen] = usePanel(
    'sidePanel',
    hasPanel ? panelWidth : 0,
    isBesideFile,
    isBesideFile ? 'file' : 'page',
  )
  const resizePanel = (width: number) => {
    panelRoom.request('sidePanel')
    setPanelWidth(width)
  }
  useLayoutEffect(() => panelRoom.setDocumentShown(isDocument), [isDocument])
  // A page gets its final width at once, after all panels have reported theirs. Otherwise it moves under the pointer.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the panels slide when `isDocument` changes.
  useLayoutEffect(() => {
    requestAnimationFrame(finishSlides)
  }, [isDocument])
  const togglePanel = () => setPanelOpen(!isPanelOpen)
  useBusEvent(customEvents.openMediaSubtitlePanel, () => setPanelOpen(true))
  useBusEvent(customEvents.addContext, () => setPanelOpen(true))
  useBusEvent(customEvents.insertContent, () => setPanelOpen(true))
  useBusEvent(customEvents.settingNotStored, ({ error }) =>
    toast({
      id: 'setting-not-stored', // One notice is enough, however many settings are changed.
      variant: 'destructive',
      title: storeMessage('sivu5353', '设置未能保存'),
      description: error,
    }),
  )
  useResizeEvent()
  useDeepLinks()
  useTranslateWindow()
  return (
    <LayoutProvider>
      <SidebarFrame id="main-siderbar" isOpen={isSidebarOpen} onToggle={setSidebarOpen} sidebar={sidebar}>
        <div className={css.column}>
          <header className={css.bar} data-wide={!isSidebarOpen || undefined}>
            <PageTabs />
            <NavActions showRightSidebarMenu={hasPanel && !isPanelOpen} onToggleRightSidebar={togglePanel} />
          </header>
          <SessionNotice />
          <div className={css.row} data-view={tabsStore.lastActiveKey}>
            <main className={css.page}>
              <KeepAliveArea />
              <ReaderContainers />
            </main>
            {aiPanes.length > 0 && (
              <AISidebar
                panes={aiPanes}
                sidebarOpen={hasPanel && isPanelOpen}
                width={panelWidth}
                onToggle={togglePanel}
                onResize={resizePanel}
              />
            )}
          </div>
        </div>
      </SidebarFrame>
      <ImportPanel />
      <Updater />
      <ReportBug />
    </LayoutProvider>
  )
})

const useNarrowWindow = () =>
  useMediaQuery('(width < 700px)', undefined, { getInitialValueInEffect: false }) ?? false

/** In a wide window the sidebar is open at first. In a narrow one it closes as soon as a page is chosen. */
function useSidebar(isNarrow: boolean) {
  const [isOpen, setOpen, setWanted] = usePanel('sidebar', SidebarWidth, !isNarrow)
  useEffect(() => setWanted(!isNarrow), [isNarrow, setWanted])
  useBusEvent(customEvents.activeTab, () => {
    if (isNarrow) setWanted(false)
  })
  useBusEvent(customEvents.HideSideBar, ({ hide }) => {
    if (hide || !isNarrow) setWanted(!hide)
  })
  return [isOpen, setOpen] as const
}

/**
 * The state of a panel, which is shown while it is wanted and has room. `setOpen` is for the user's own request, for which
 * other panels are folded. Each `place` remembers separately whether the panel is wanted.
 */
function usePanel(name: PanelName, width: number, isInitiallyWanted: boolean, place = 'window') {
  const [wantedByPlace, setWantedByPlace] = useState<Record<string, boolean>>({})
  const isWanted = wantedByPlace[place] ?? isInitiallyWanted
  const setWanted = useCallback(
    (isNowWanted: boolean) => setWantedByPlace((before) => ({ ...before, [place]: isNowWanted })),
    [place],
  )
  useLayoutEffect(() => panelRoom.setWidth(name, isWanted ? width : 0), [name, isWanted, width])
  const setOpen = (isOpen: boolean) => {
    if (isOpen) panelRoom.request(name)
    setWanted(isOpen)
  }
  return [isWanted && !panelRoom.isFolded(name), setOpen, setWanted] as const
}

function useResizeEvent() {
  useLayoutEffect(() => {
    const report = () => {
      panelRoom.setWindowWidth(window.innerWidth)
      eventBus.emit(customEvents.resize, { width: window.innerWidth, height: window.innerHeight })
    }
    panelRoom.setWindowWidth(window.innerWidth)
    window.addEventListener('resize', report)
    return () => window.removeEventListener('resize', report)
  }, [])
}
