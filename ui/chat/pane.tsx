/*
 * Shows the chat panel once a tab other than a menu has been active.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { LibraryFileRecord } from '../common/types'
import { Page, PageCode } from '../kit'
import { tabsStore } from '../navigation'

const pane = new PageCode(async () => (await import('./panel/side-pane')).ChatPane)

/** The chat beside documents. Its code loads when a document is first shown. */
export const ChatPane = observer(({ file }: { file?: LibraryFileRecord }) => {
  // Never set back, so the panel stays mounted when the user returns to a menu.
  const [isNeeded, setNeeded] = useState(false)
  const { activeTab } = tabsStore
  const isBesideDocument = activeTab !== undefined && !activeTab.isMenu
  // Setting state while rendering makes React render again at once; the check of `isNeeded`
  // prevents a loop.
  if (isBesideDocument && !isNeeded) setNeeded(true)
  return isNeeded && <Page code={pane} file={file} />
})
