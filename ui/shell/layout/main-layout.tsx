import { useMediaQuery } from '@mantine/hooks'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { customEvents, eventBus, useBusEvent } from '../../common/events'
import { PageBoundary, SidebarFrame } from '../../kit'
import { ImportPanel, SessionNotice } from '../../library'
import { tabsStore } from '../../navigation'
import { useDeepLinks } from '../deep-link'
import { AppSidebar } from '../sidebar/app-sidebar'
import { KeepAliveArea } from '../tabs/keep-alive-area'
import { PageTabs } from '../tabs/page-tabs'
import { aiPanes } from './ai-panes'
import { AISidebar } from './ai-sidebar'
import { LayoutProvider } from './layout-context'
import css from './main-layout.module.css'
import { NavActions } from './nav-actions'
import { ReaderContainers } from './reader-containers'

/** As long as nothing about them changes, changing the page draws neither anew. */
const sidebar = (
  <PageBoundary>
    <AppSidebar />
  </PageBoundary>
)

/** The frame of the window: the sidebar, the title bar with the tabs, the page below it, and the panel beside that. */
export const MainLayout = observer(() => {
  const isNarrow = useNarrowWindow()
  const [isSidebarOpen, setSidebarOpen] = useSidebar(isNarrow)
  const [isPanelOpen, setPanelOpen] = usePanel(isNarrow)
  const isDocument = tabsStore.activeTab ? !tabsStore.activeTab.isMenu : false
  const hasPanel = isDocument && aiPanes.length > 0
  const togglePanel = () => setPanelOpen(!isPanelOpen)
  useBusEvent(customEvents.openMediaSubtitlePanel, () => setPanelOpen(true))
  useBusEvent(customEvents.addContext, () => setPanelOpen(true))
  useBusEvent(customEvents.insertContent, () => setPanelOpen(true))
  useResizeEvent()
  useDeepLinks()
  return (
    <LayoutProvider>
      <SidebarFrame id="main-siderbar" isOpen={isSidebarOpen} onToggle={setSidebarOpen} sidebar={sidebar}>
        <div className={css.column}>
          <header className={css.bar} data-wide={!isSidebarOpen || undefined}>
            <PageTabs />
            <NavActions showRightSidebarMenu={hasPanel && !isPanelOpen} onToggleRightSidebar={togglePanel} />
          </header>
          <SessionNotice />
          <div className={css.row}>
            <main className={css.page}>
              <KeepAliveArea />
              <ReaderContainers />
            </main>
            {aiPanes.length > 0 && (
              <AISidebar panes={aiPanes} sidebarOpen={hasPanel && isPanelOpen} onToggle={togglePanel} />
            )}
          </div>
        </div>
      </SidebarFrame>
      <ImportPanel />
    </LayoutProvider>
  )
})

const useNarrowWindow = () =>
  useMediaQuery('(width < 700px)', undefined, { getInitialValueInEffect: false }) ?? false

/** Open beside the page where there is room for both; in a narrow window only for as long as it takes to choose. */
function useSidebar(isNarrow: boolean) {
  const [isOpen, setOpen] = useState(!isNarrow)
  useEffect(() => setOpen(!isNarrow), [isNarrow])
  useBusEvent(customEvents.activeTab, () => {
    if (isNarrow) setOpen(false)
  })
  useBusEvent(customEvents.HideSideBar, ({ hide }) => {
    if (hide || !isNarrow) setOpen(!hide)
  })
  return [isOpen, setOpen] as const
}

/** In a narrow window it lies over the document, and waits to be asked for; in a wide one it is as it was left. */
function usePanel(isNarrow: boolean) {
  const wide = useState(true)
  const narrow = useState(false)
  return isNarrow ? narrow : wide
}

function useResizeEvent() {
  useEffect(() => {
    const tell = () =>
      eventBus.emit(customEvents.resize, { width: window.innerWidth, height: window.innerHeight })
    window.addEventListener('resize', tell)
    return () => window.removeEventListener('resize', tell)
  }, [])
}
