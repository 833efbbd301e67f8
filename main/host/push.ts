// Typed functions that push messages to a window.
import type { Notifications, PushStreams } from '../../bridge/pushes'
import type { AppWindow } from '../platform'

export const push = <Stream extends keyof PushStreams>(
  window: AppWindow,
  stream: Stream,
  payload: PushStreams[Stream],
) => window.push(stream, payload)

/** Pushes on the general notification stream. */
export const notify = <Type extends keyof Notifications>(
  window: AppWindow,
  type: Type,
  data: Notifications[Type],
) => push(window, 'renderer-message', { type, data })
