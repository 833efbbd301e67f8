// Tabs of the web page reader, which need no record in the library.
import { readerAddress } from '../common/addresses'
import { navigate } from '../common/navigate'
import type { TabPage } from './tabs-store'

/** The file id of the tab that shows no address yet. */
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
