import { useMediaQuery } from '@mantine/hooks'
import { Suspense, useEffect, useState } from 'react'
import { Outlet, useLocation } from 'react-router'
import { customEvents, eventBus, useBusEvent } from '../../common/events'
import { LoadingLines, SidebarFrame } from '../../kit'
import { SessionNotice } from '../../library'
import { AppSidebar } from '../sidebar/app-sidebar'
import { PageTabs } from '../tabs/page-tabs'
import css from './main-layout.module.css'

/** The frame of the window: the sidebar, the title bar with the tabs, and the page below it. */
export function MainLayout() {
  const [isOpen, setOpen] = useSidebar()
  useResizeEvent()
  return (
    <SidebarFrame id="main-siderbar" isOpen={isOpen} onToggle={setOpen} sidebar={<AppSidebar />}>
      <div className={css.column}>
        <header className={css.bar} data-wide={!isOpen || undefined}>
          <PageTabs />
        </header>
        <SessionNotice />
        <main className={css.page}>
          <Suspense fallback={<LoadingLines />}>
            <Outlet />
          </Suspense>
        </main>
      </div>
    </SidebarFrame>
  )
}

/** Open beside the page where there is room for both; in a narrow window only for as long as it takes to choose. */
function useSidebar() {
  const isNarrow = useMediaQuery('(width < 700px)', undefined, { getInitialValueInEffect: false })
  const [isOpen, setOpen] = useState(!isNarrow)
  const { pathname } = useLocation()
  useEffect(() => setOpen(!isNarrow), [isNarrow])
  // biome-ignore lint/correctness/useExhaustiveDependencies: choosing a page is what closes it
  useEffect(() => {
    if (isNarrow) setOpen(false)
  }, [pathname])
  useBusEvent(customEvents.HideSideBar, ({ hide }) => {
    if (hide || !isNarrow) setOpen(!hide)
  })
  return [isOpen, setOpen] as const
}

function useResizeEvent() {
  useEffect(() => {
    const tell = () =>
      eventBus.emit(customEvents.resize, { width: window.innerWidth, height: window.innerHeight })
    window.addEventListener('resize', tell)
    return () => window.removeEventListener('resize', tell)
  }, [])
}
