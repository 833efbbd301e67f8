// A host that does nothing but sync, for tests that kill it. Its parent sends a `SyncConfig`, or the id of a sync to cancel.
import type { SyncConfig } from '../../../../bridge/records'
import { createSyncHandlers } from './sync-handlers'

const { handlers } = createSyncHandlers()

process.on('message', async (message: SyncConfig | string) => {
  if (typeof message === 'string') await handlers['sync.cancel'](message)
  else process.send?.(await handlers['sync.start'](message, message.id))
})
process.send?.('ready')
