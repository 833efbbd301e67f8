// The open tabs and the functions that open documents and pages. The shell draws the result.
export { HOME_PAGE, HOME_PARH } from './home-page'
export { BLANK_LINK_ID, linkTab, openBlankLinkTab, openWebPage } from './link-tab'
export { hasReader, navigateToReader } from './navigate-to-reader'
export { OpenedDocument } from './opened-document'
export { useFileRecord, useOpenedRecord, useReaderContainer } from './opened-record'
export { type TabPage, tabsStore } from './tabs-store'
export { useIsShown } from './use-is-shown'
