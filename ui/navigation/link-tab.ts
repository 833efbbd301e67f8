// Tabs of the reader for web pages. They need no record in the library.
import { readerAddress } from '../common/addresses'
import { generateUUIDFromString } from '../common/ids'
import { navigate } from '../common/navigate'
import type { LibraryFileRecord } from '../common/types'
import type { TabPage } from './tabs-store'

/** The file id of a tab that has no address yet. */
export const BLANK_LINK_ID = 'blank'

export const linkTab = (fileId: string, title: string): TabPage => ({
  url: readerAddress({ classify: 'link', fileId }),
  target: 'link-reader',
  title,
  fileId,
  classify: 'link',
})

export function openBlankLinkTab() {
  const tab = linkTab(BLANK_LINK_ID, 'blank')
  navigate(tab.url, { state: tab })
}

/** Shows a web page in a tab of its own. `record` is the page's record, if the library has saved the page. */
export function openWebPage(link: string, record?: LibraryFileRecord) {
  const tab = { ...linkTab(record?.fileId ?? generateUUIDFromString(link), record?.name ?? link), link }
  navigate(tab.url, { state: tab })
}
