// What other areas may use of the shell. The frame itself is not here: it draws the areas, and would close a circle.
export { findRouteByAbsolutePath, HOME_PAGE } from './routes/lookup'
export { Page, PageCode } from './routes/page'
export { HOME_PARH } from './routes/table'
export { hasReader, navigateToReader } from './tabs/navigate-to-reader'
export { PageBoundary } from './tabs/page-boundary'
export { closeTabPage, closeTabPages, initTabPages, openTabPage, updateTabPage } from './tabs/tab-pages'
export { type TabPage, tabsStore } from './tabs/tabs-store'
export { translateTabTitle } from './tabs/titles'
