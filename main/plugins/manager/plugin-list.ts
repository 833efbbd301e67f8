// The lists of plugins that can be installed on this system.
import { compact } from 'es-toolkit'
import { isRecord, messageOf } from '../../../base/values'
import { isNewerVersion } from '../../../base/versions'
import type { PluginManifest } from '../../../bridge/plugins'
import { appLogger, fetchRemoteJson, isUnconfiguredEndpoint, type ProxyAgent } from '../../host'
import { builtinPlugins } from '../catalogue'
import { isPlatformSupported, packageOf, toManifest } from './manifest'

const LIST_TIMEOUT_MS = 10_000

/** Returns the server's valid entries for this system. Throws when the list can't be fetched. */
export async function getAvailablePlugins(
  url: string,
  { httpAgent }: { httpAgent?: ProxyAgent } = {},
): Promise<PluginManifest[]> {
  const answer = await fetchRemoteJson(url, {
    headers: { 'Content-Type': 'application/json' },
    signal: AbortSignal.timeout(LIST_TIMEOUT_MS),
    ...(httpAgent && /^https:/i.test(url) && { agent: httpAgent }),
  }).catch((error) => {
    appLogger.warn('[plugin-manager][getAvailablePlugins][failed]', { url, message: messageOf(error) })
    throw error
  })
  const entries = isRecord(answer) ? answer.data : answer
  if (Array.isArray(entries)) return compact(entries.map(toManifest)).filter(isPlatformSupported)
  appLogger.warn('[plugin-manager][getAvailablePlugins][unexpected-payload]', { url, answer })
  return []
}

/** Returns the entries of the catalogue whose package can be downloaded and verified on this system. */
export const installableCatalogueEntries = (): PluginManifest[] =>
  builtinPlugins.filter((entry) => {
    const { link, digest } = packageOf(entry)
    return isPlatformSupported(entry) && link && digest && !isUnconfiguredEndpoint(link)
  })

/** Returns the newest entry for each id. Among entries of the same version, the first one is kept. */
export function newestEntries(entries: PluginManifest[]): PluginManifest[] {
  const newest = new Map<string, PluginManifest>()
  for (const entry of entries) {
    const other = newest.get(entry.pluginId)
    if (!other || isNewerVersion(entry.version, other.version)) newest.set(entry.pluginId, entry)
  }
  return [...newest.values()]
}
