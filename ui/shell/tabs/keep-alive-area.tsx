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

/** Shows the page of the window's address and opens its tab. Pages that were shown before stay mounted but hidden. */
export const KeepAliveArea = observer(() => {
  const outlet = useOutlet()
  const place = useContext(LocationContext)
  const { pathname, search, state } = place.location
  const route = findRouteByAbsolutePath(pathname)
  useBusEvent(customEvents.updateTabPage, ({ url, tab }) => updateTabPage(url, tab))

  // The page is mounted after its tab has been added, since readers draw into the container that the layout holds for the
  // tab.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `place` changes with everything that matters
  useLayoutEffect(() => {
    if (!route) return
    const address = pathname + search
    const { title, isMenu, navMain, target, cache = true } = route
    // A click on its tab returns to the page as it was. Any other way of opening it draws it anew, with the new state.
    const isReturn = tabsStore.tabPages.some((tab) => compareStructural(tab, state))
    const left = isReturn ? keptPages.get(address)?.element : undefined
    eventBus.emit(customEvents.activeTab, { cacheKey: address })
    openTabPage({ url: address, title, isMenu, navMain, target, ...state })
    // A page that is hidden must keep its own address.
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

  // Restores the focus within the page, for users who switch tabs by keyboard.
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
