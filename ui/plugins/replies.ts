// Reads the replies of plugin requests, whose shapes depend on the plugin.
import { restoreError } from '../../base/errors/coded-error'
import { isRecord, textOf } from '../../base/values'

/** Returns the message of an error, which is a text or a record with a `message`. Returns "" if there is none. */
export const errorTextOf = (error: unknown): string => textOf(isRecord(error) ? error.message : error)

/** A plugin may wrap its result in a reply of its own inside the reply of `plugin.exec`. A failure in that is thrown. */
export function unwrapPluginExecData({ data }: { success?: boolean; data?: unknown }): unknown {
  if (!isRecord(data) || typeof data.success !== 'boolean' || !('data' in data)) return data
  if (data.success) return data.data
  throw restoreError(data.error, 'pluginFailed')
}
