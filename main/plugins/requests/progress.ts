// Pushes from callbacks that a plugin calls. They never throw into the plugin.
import { isRecord } from '../../../base/values'
import type { Notifications } from '../../../bridge/pushes'
import type { OpenRecord } from '../../../bridge/records'
import { encode } from '../../../bridge/wire/encoding'
import { appLogger, notify } from '../../host'
import type { AppWindow } from '../../platform'

/** Returns an `onProgress` for a plugin. A report that is no record counts as an empty one. */
export const progressPusher =
  <Type extends keyof Notifications>(
    window: AppWindow,
    type: Type,
    toData: (report: OpenRecord) => Notifications[Type],
  ) =>
  (report: unknown): void =>
    pushOrDrop(window, type, () => toData(isRecord(report) ? report : {}))

/** Data that can't cross the bridge, such as a function, is logged and dropped. */
export function pushOrDrop<Type extends keyof Notifications>(
  window: AppWindow,
  type: Type,
  makeData: () => Notifications[Type],
): void {
  try {
    const data = makeData()
    encode(data) // A push to a page that is still loading is encoded later, where nobody could catch the error.
    notify(window, type, data)
  } catch (error) {
    appLogger.warn(`Dropped a "${type}" push:`, error)
  }
}
