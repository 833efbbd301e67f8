// Reading the replies of plugin requests, whose shapes depend on the plugin.
import { restoreError } from '../../base/errors/coded-error'
import { isRecord, textOf } from '../../base/values'

/** An error comes as a text, or as a record with a `message`. Returns "" when it says nothing. */
export const errorTextOf = (error: unknown): string => textOf(isRecord(error) ? error.message : error)

/** A plugin may put an envelope of its own into the reply of `plugin.exec`; a failure in that one is thrown. */
export function unwrapPluginExecData({ data }: { success?: boolean; data?: unknown }): unknown {
  if (!isRecord(data) || typeof data.success !== 'boolean' || !('data' in data)) return data
  if (data.success) return data.data
  throw restoreError(data.error, 'pluginFailed')
}
