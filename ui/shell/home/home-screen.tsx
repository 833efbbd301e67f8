import { useState } from 'react'
import { useStores } from '../../common/inject'
import { HomePage } from '../../library/home'
import { MediaLinkBox } from '../../tasks'
import { ActionCards } from './action-cards'
import { BatchDialog } from './batch-dialog'

/** The library's home page, with what leads into other areas. */
export function HomeScreen() {
  const stores = useStores()
  const [isBatchOpen, setBatchOpen] = useState(false)
  const actions = (
    <>
      <MediaLinkBox />
      <ActionCards context={{ ...stores, openBatchDialog: () => setBatchOpen(true) }} />
    </>
  )
  // Outside the page, which would import the files that are dropped on the dialog.
  return (
    <>
      <HomePage actions={actions} />
      <BatchDialog open={isBatchOpen} onOpenChange={setBatchOpen} />
    </>
  )
}
