import { useEffect, useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { Page, PageCode, toast } from '../../kit'
import { HomePage } from '../../library/home'
import { MediaLinkBox } from '../../tasks'
import { ActionCards } from './action-cards'

const batchDialog = new PageCode(async () => (await import('./batch-dialog')).BatchDialog)

/** The library's home page with the ways into other areas. */
export function HomeScreen() {
  const t = useText()
  const stores = useStores()
  /** Undefined until the dialog is first opened. Then it stays mounted, so that it keeps what was chosen. */
  const [isBatchOpen, setBatchOpen] = useState<boolean>()
  useEffect(() => {
    // A click on the card tries again and reports failures.
    const idle = requestIdleCallback(() => batchDialog.load().catch(() => {}))
    return () => cancelIdleCallback(idle)
  }, [])

  const openBatchDialog = () =>
    batchDialog.load().then(
      () => setBatchOpen(true),
      (error: Error) => toast.error(t('sivu1087', '加载失败'), error),
    )
  const actions = (
    <>
      <MediaLinkBox />
      <ActionCards context={{ ...stores, openBatchDialog }} />
    </>
  )
  // The dialog is outside the page, which would import the files that are dropped on it.
  return (
    <>
      <HomePage actions={actions} />
      {isBatchOpen !== undefined && (
        <Page code={batchDialog} open={isBatchOpen} onOpenChange={setBatchOpen} />
      )}
    </>
  )
}
