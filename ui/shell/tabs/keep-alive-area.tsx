import { compareStructural } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ReactNode, Suspense, useContext, useLayoutEffect, useRef } from 'react'
import { UNSAFE_LocationContext as LocationContext, useOutlet } from 'react-router'
import { customEvents, eventBus, useBusEvent } from '../../common/events'
import { LoadingLines, PageBoundary } from '../../kit'
import { tabsStore } from '../../navigation'
import { findRouteByAbsolutePath } from '../routes/lookup'
import css from './keep-alive-area.module.css'
import { keptPages } from './kept-pages'
import { openTabPage, updateTabPage } from './tab-pages'

/** Shows the page of the window's address and opens its tab. The pages shown before stay beneath it. */
export const KeepAliveArea = observer(() => {
  const outlet = useOutlet()
  const place = useContext(LocationContext)
  const { pathname, search, state } = place.location
  const route = findRouteByAbsolutePath(pathname)
  useBusEvent(customEvents.updateTabPage, ({ url, tab }) => updateTabPage(url, tab))

  // The page mounts after its tab is there, since readers draw into what the layout holds for each tab.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the place changes with everything that counts
  useLayoutEffect(() => {
    if (!route) return
    const address = pathname + search
    const { title, isMenu, navMain, target, cache = true } = route
    // Who comes back by the tab finds the page as it was left; who opens it again may want something new of it.
    const isReturn = tabsStore.tabPages.some((tab) => compareStructural(tab, state))
    const left = isReturn ? keptPages.get(address)?.element : undefined
    eventBus.emit(customEvents.activeTab, { cacheKey: address })
    openTabPage({ url: address, title, isMenu, navMain, target, ...state })
    // A page that is not shown must go on seeing its own address.
    const element = left ?? <LocationContext value={place}>{outlet}</LocationContext>
    keptPages.show({ address, cache, element })
  }, [place])

  return (
    <>
      {!route && outlet}
      {keptPages.pages.map(({ address, element }) => (
        <Page key={address} isActive={address === keptPages.activeAddress}>
          {element}
        </Page>
      ))}
    </>
  )
})

function Page({ isActive, children }: { isActive: boolean; children: ReactNode }) {
  const page = useRef<HTMLDivElement>(null)
  const focused = useRef<HTMLElement>(null)

  // Who goes through the tabs by keyboard finds the cursor where it was.
  useLayoutEffect(() => {
    const { activeElement, body } = document
    if (!isActive || !(activeElement === body || page.current?.parentElement?.contains(activeElement))) return
    if (focused.current?.isConnected) focused.current.focus({ preventScroll: true })
    else (activeElement as HTMLElement).blur()
  }, [isActive])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens to what happens in the page
    <div
      ref={page}
      className={css.page}
      data-active={isActive || undefined}
      onFocus={({ target }) => {
        focused.current = target
      }}
    >
      <div className={css.scroll}>
        <PageBoundary>
          <Suspense fallback={<LoadingLines />}>{children}</Suspense>
        </PageBoundary>
      </div>
    </div>
  )
}
