import type { PushMessage } from '../../../../bridge/records'
import type { GroupContext, Handlers } from '../../../host'
import { registerSyncHandlers } from '../sync-requests'

/**
 * Returns the handlers of the sync's requests, with a window that pauses at once. `pushes` holds everything that was
 * sent to it.
 */
export function createSyncHandlers() {
  const pushes: [stream: string, payload: unknown][] = []
  const push = (stream: string, payload: PushMessage<string, { pauseId: string }>) => {
    pushes.push([stream, payload])
    if (payload.type === 'library:pause') handlers['library-paused'](payload.data.pauseId)
  }
  const context = { platform: { theme: { source: 'system', isDark: false } }, window: { push } }
  const handlers = registerSyncHandlers(context as unknown as GroupContext) as Required<Handlers>
  return { handlers, pushes }
}
