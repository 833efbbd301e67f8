/*
 * Asks the host to install one plugin and passes the outcome on. Success goes to the caller's
 * callback, then to the translate window and the event bus; failure goes to the event bus and is
 * thrown.
 */
import { restoreError } from '../../base/errors/coded-error'
import { toError } from '../../base/values'
import type { InstalledPlugins, PluginManifest } from '../../bridge/plugins'
import { customEvents, eventBus } from '../common/events'
import type { HostChannel, Sivu } from '../common/host'
import { trackAction } from '../common/usage'

export interface PluginUpdateContext {
  host: Sivu
  channel: HostChannel
  /** Aborted when the user has cancelled the update. */
  signal?: AbortSignal
  onMainConfigUpdated(installed: InstalledPlugins): void
}

/** Installs an entry of the plugin list. A failure is announced on the event bus, then thrown. */
export async function runPluginUpdate(
  manifest: PluginManifest,
  { host, channel, signal, onMainConfigUpdated }: PluginUpdateContext,
) {
  const { pluginId } = manifest
  trackAction(host, `${pluginId}-pluginUpdate`, { fileClassify: 'other' })
  // A rejected call gets the same shape as a reply without success, so one branch handles both.
  const reply = await host.plugin
    .updateAIPlugin(manifest)
    .catch((error) => ({ success: false as const, error: toError(error) }))
  if (!reply.success) {
    const error = restoreError(reply, 'pluginNotUpdated')
    if (!signal?.aborted) eventBus.emit(customEvents.pluginUpdateFailed, { pluginId, error })
    throw error
  }
  // Comes before the event, so that listeners find the new table already in the store.
  onMainConfigUpdated(reply.pluginsConfig)
  channel.send('send-to-translate-window', { type: 'update-main-config', data: reply.pluginsConfig })
  eventBus.emit(customEvents.pluginUpdateCompleted, { pluginId })
  return reply
}
