// Creates callbacks with which plugins report to the window. They never throw into the plugin.
import { isRecord } from '../../../base/values'
import type { Notifications } from '../../../bridge/pushes'
import type { OpenRecord } from '../../../bridge/records'
import { encode } from '../../../bridge/wire/encoding'
import { appLogger, notify } from '../../host'
import type { AppWindow } from '../../platform'

/** Returns an `onProgress` callback for a plugin. A report that isn't an object counts as an empty one. */
export const progressPusher =
  <Type extends keyof Notifications>(
    window: AppWindow,
    type: Type,
    toData: (report: OpenRecord) => Notifications[Type],
  ) =>
  (report: unknown): void =>
    pushOrDrop(window, type, () => toData(isRecord(report) ? report : {}))

/** Pushes data to the window. Data that can't be sent over the bridge, such as a function, is logged and dropped. */
export function pushOrDrop<Type extends keyof Notifications>(
  window: AppWindow,
  type: Type,
  makeData: () => Notifications[Type],
): void {
  try {
    const data = makeData()
    // While the page is still loading, `notify` encodes the data later, when the error could not be caught here.
    encode(data)
    notify(window, type, data)
  } catch (error) {
    appLogger.warn(`Dropped a "${type}" push:`, error)
  }
}
