// Forwards a plugin's events to the main window.
import { isRecord } from '../../../base/values'
import { pluginStream } from '../../../bridge/pushes'
import { encode } from '../../../bridge/wire/encoding'
import { appLogger, notify, push } from '../../host'
import type { AppWindow } from '../../platform'
import { withoutSecrets } from './secrets'

const DOWNLOADER_ID = 'Ytdlp'

/**
 * Returns the function with which a plugin sends events. It never throws: an event that can't be sent is logged and
 * dropped.
 */
export const createEventEmitter =
  (window: AppWindow, pluginId: string, secrets: string[]) => (type: string, data?: unknown) => {
    try {
      const isError = type.includes('error')
      const shown = isError ? withoutSecrets(data, secrets) : data
      if (isError) appLogger.error('plugin:event', { type, data: shown }, pluginId)
      // While the page is still loading, `push` encodes the data later, when the error could not be caught here.
      encode(shown)
      send(window, pluginId, type, shown)
    } catch (error) {
      appLogger.warn(`Dropped the plugin event ${String(type)}:`, error, pluginId)
    }
  }

function send(window: AppWindow, pluginId: string, type: string, data: unknown) {
  const fields = isRecord(data) ? data : {}
  push(window, pluginStream(pluginId), { type, data })
  if (pluginId === DOWNLOADER_ID && /(^|:)progress$/.test(type))
    notify(window, 'ytdlp:progress', { ...fields, signalId: fields.uuid ?? fields.signalId })
  if (type.startsWith('stream:')) {
    const { signalId, chunk, fullText, text } = fields
    console.log(`[plugin:${pluginId}] ${type}`, { signalId, chunk, fullText, text })
  }
}
