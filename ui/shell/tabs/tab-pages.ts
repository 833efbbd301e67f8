// Opening and closing tabs. The page that is shown follows the window's address, and the tabs follow the page.
import { customEvents, eventBus } from '../../common/events'
import { navigate } from '../../common/navigate'
import { HOME_PAGE, type TabPage, tabsStore } from '../../navigation'
import { findRouteByAbsolutePath } from '../routes/lookup'
import { keptPages } from './kept-pages'

/** The default fields of a tab of this kind. */
export function getTabPage(target?: string): TabPage {
  if (target === 'home') return { title: 'sivu187', url: HOME_PAGE, isMenu: true, navMain: true }
  if (target === 'trash') return { url: '/sivu/trash', title: 'sivu190', isMenu: true, navMain: true }
  return { title: '', url: '', isMenu: target === 'homeFolder', navMain: false }
}

/** Adds or activates the tab of the page that is being shown. To open a page, `navigate` to it. */
export function openTabPage(tab: TabPage) {
  const record = { ...getTabPage(tab.target), ...tab }
  const { url, title, isMenu } = record
  if (isMenu) eventBus.emit(customEvents.HideSideBar, { hide: false })
  const { activeTab, lastActiveKey, tabPages } = tabsStore
  if (lastActiveKey === url && activeTab?.title === title) return

  tabsStore.setLastActiveKey(url)
  if (isMenu && tabPages.length) replaceMenuTab(record)
  else if (!hasTab(url) && !isParentRoute(url)) tabsStore.addTabPage(record)
  eventBus.emit(customEvents.openTabPage, record)
}

export const closeTabPage = (url: string) => closeTabPages([url])

/** Closes tabs. If the active one is among them, the last remaining tab is shown. */
export function closeTabPages(urls: string[]) {
  if (!urls.some(hasTab)) return
  removeTabs(urls)
  if (!tabsStore.activeTab) showTab(tabsStore.tabPages.at(-1) ?? getTabPage('home'), { replace: true })
}

/** Replaces the page at `url` and its tab by a new page in a new tab. */
export function updateTabPage(url: string, tab: TabPage) {
  const wasOpen = hasTab(url)
  removeTabs([url])
  if (wasOpen) showTab({ ...getTabPage(tab.target), ...tab }, { replace: true })
}

/** Closes everything that belongs to a workspace, and shows the home page. */
export function initTabPages() {
  for (const { address } of keptPages.pages) if (!routeOf(address)?.navMain) keptPages.removeCache(address)
  tabsStore.setTabPages(() => [getTabPage('home')])
  navigate(HOME_PAGE, { replace: true })
}

/** Moves a tab to the current place of another one: behind it if that is further right, or else before it. */
export function moveTabPage(url: string, targetUrl: string) {
  tabsStore.setTabPages((tabs) => {
    const from = tabs.findIndex((tab) => tab.url === url)
    const to = tabs.findIndex((tab) => tab.url === targetUrl)
    if (from < 0 || to < 0) return tabs
    const moved = tabs.toSpliced(from, 1)
    return moved.toSpliced(to, 0, tabs[from] as TabPage)
  })
}

/** Shows the page of a tab, like a click on the tab. */
export const showTab = (tab: TabPage, options?: { replace: boolean }) =>
  navigate(tab.url, { state: tab, ...options })

function replaceMenuTab(record: TabPage) {
  const menuTab = tabsStore.tabPages.find(({ isMenu }) => isMenu)
  if (menuTab) tabsStore.replaceTabPage(menuTab.url, record)
}

/** Removes the tabs together with their pages. A page that stayed mounted would have no container in the layout. */
function removeTabs(urls: string[]) {
  for (const url of urls) keptPages.removeCache(url)
  tabsStore.setTabPages((tabs) => tabs.filter(({ url }) => !urls.includes(url)))
}

const hasTab = (url: string) => tabsStore.tabPages.some((tab) => tab.url === url)

/** An address that only redirects to one of its pages never gets a tab. */
const isParentRoute = (url: string) => Boolean(routeOf(url)?.children)
const routeOf = (address: string) => findRouteByAbsolutePath(address.replace(/\?.*/, ''))
