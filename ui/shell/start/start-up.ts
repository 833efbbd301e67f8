// Starts the window: everything between its first frame and its first page.
import { useEffect, useState } from 'react'
import { customEvents, eventBus } from '../../common/events'
import { host, hostChannel } from '../../common/host'
import type { Stores } from '../../common/inject'
import type { DeepLinkNavigation } from '../../common/types'
import { trackAction } from '../../common/usage'
import type { PageCode } from '../../kit'
import { followLibraryPauses, reportStartFallback, session } from '../../library'
import { HOME_PAGE, tabsStore } from '../../navigation'
import { reportRestore } from '../../settings'
import { handleDeepLink } from '../deep-link'
import { findRouteByAbsolutePath, formedAdminRoutes } from '../routes/lookup'
import { getTabPage } from '../tabs/tab-pages'
import { startLink } from './start-link'

type Start = { phase: 'loading' | 'ready' | 'failed'; error?: Error }

const PUSH_KEY = 'APPMSG'
/**
 * How long other pages wait to be preloaded when the window starts with a linked document. While a worker reads the document
 * the window is idle, but preloading could then delay drawing it.
 */
const LINK_HEAD_START_MS = 1500

export function useStartUp(stores: Stores): Start & { retry(): void } {
  const [start, setStart] = useState<Start>({ phase: isLoaded && !startLink ? 'ready' : 'loading' })

  useEffect(() => {
    if (start.phase !== 'loading') return
    const prepare = async () => {
      await load(stores)
      if (startLink) await openStartLink(startLink, stores)
    }
    prepare().then(
      () => setStart({ phase: 'ready' }),
      (error: Error) => {
        loading = undefined
        console.error('The window could not start:', error)
        setStart({ phase: 'failed', error })
      },
    )
  }, [start.phase, stores])

  useEffect(() => {
    if (start.phase !== 'ready') return
    stores.settingStore.handleChangeSettingMessage()
    performance.mark('window-ready')
    hostChannel.send('window-ready')
    trackAction(host, 'App Opened')
    stores.pluginStore.initData().catch((error) => console.error('The plugins were not loaded:', error))
    reportStartFallback(host).catch((error) => console.error('The workspace fallback was not read:', error))
    reportRestore()
    const saveAll = (event: Event) => {
      // This hands the text in open editors to the session at once. Only then is it known whether it can be sent.
      session.flush().catch((error) => console.error('Not everything was saved at closing:', error))
      if (session.isInDanger || session.hasJobsAnywhere) event.preventDefault() // The browser then asks whether to stay.
    }
    const closing = ['beforeunload', 'pagehide'] // "beforeunload" leaves more time, but is not sent for every way of closing.
    for (const event of closing) window.addEventListener(event, saveAll)
    const preloading = setTimeout(preloadPages, startLink ? LINK_HEAD_START_MS : 0)
    return () => {
      clearTimeout(preloading)
      for (const event of closing) window.removeEventListener(event, saveAll)
      stores.settingStore.removeChangeSettingHandler()
    }
  }, [start.phase, stores])

  return { ...start, retry: () => setStart({ phase: 'loading' }) }
}

/** Must be called before anything loads, or pushes of the host would be lost. */
export function listen({ dataStore, workspaceStore }: Stores) {
  host.handleMessage((_event, { type, data }) => {
    eventBus.emit(customEvents.RendererMessage, { type, ipcData: data })
  }, PUSH_KEY)
  host.handleOpenUrl((link) => {
    if (link.route) dataStore.setDeepLinkData(link)
  })
  followLibraryPauses(hostChannel, session, workspaceStore)
}

let loading: Promise<unknown> | undefined
let isLoaded = false

/** Loads everything that the first page needs, in parallel. */
export function load({ settingStore, dataStore }: Stores): Promise<unknown> {
  if (startLink) preload(findRouteByAbsolutePath(startLink.route)?.component)
  loading ??= Promise.all([settingStore.initSetting(), dataStore.initData(), loadFirstPage()]).then(() => {
    isLoaded = true
  })
  return loading
}

/**
 * A linked document is the first page that is drawn, with the home page only as a tab beside it. Any other link is followed
 * once the window is drawn.
 */
async function openStartLink(link: DeepLinkNavigation, library: Stores) {
  if (!link.params.fileId) {
    library.dataStore.setDeepLinkData(link)
    return
  }
  // Drawing the window first would delay the viewer's scripts, and with them the reading of the document.
  await findRouteByAbsolutePath(link.route)?.component?.prepare().catch(reportError)
  if (!tabsStore.tabPages.length) tabsStore.addTabPage(getTabPage('home'))
  await handleDeepLink(link, library).catch(reportError)
}

/** After a reload the window returns to the page that it showed. If that page can't be loaded, it shows the error itself. */
async function loadFirstPage() {
  const address = location.hash.slice(1).replace(/\?.*/, '')
  const route = findRouteByAbsolutePath(address) ?? findRouteByAbsolutePath(HOME_PAGE)
  await preload(route?.component)
}

/**
 * Loads the code of all pages, so that they open fast. They load one at a time, since all together would block the
 * window.
 */
async function preloadPages() {
  const pages = formedAdminRoutes.toSorted((a, b) => Number(a.isMenu ?? false) - Number(b.isMenu ?? false)) // Readers first.
  for (const { component } of pages) {
    await new Promise((resolve) => requestIdleCallback(resolve))
    await preload(component)
  }
}

async function preload(page?: PageCode) {
  await page?.load().catch((error) => console.error('A page could not be loaded:', error))
}
