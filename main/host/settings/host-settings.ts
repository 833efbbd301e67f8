// Settings that a distributor of the application can change. The user never sees them.
import { readFileSync } from 'node:fs'
import { resolveResourcePath } from '../paths'

export interface HostSettings {
  /** 32 characters. Changing it makes the stored configuration of the plugins unreadable. */
  cipherKey: string
  /** 16 characters. The same for all files and on all machines, so that backups can be restored elsewhere. */
  cipherVector: string
  /** Required by the program that recognises text on macOS. */
  visionAccessCode: string
  /** The address for which the system's proxy is resolved. Many systems use a proxy only for some addresses. */
  proxyProbeUrl: string
  /** The address that is requested to measure the latency of the proxy. */
  latencyTestUrl: string
  /** The project key of the usage analytics. When it is empty, no usage events are sent. */
  analyticsKey: string
  /** The address that usage events are sent to. When it is empty, the service's own address is used. */
  analyticsUrl: string
  /** A service that returns its caller's location as JSON. When it is empty, the location isn't looked up. */
  geolocationUrl: string
  /** This address and the next two are written into video projects, for people who edit them. Nothing requests them. */
  videoProjectSchemaUrl: string
  videoComponentRegistryUrl: string
  videoGuideUrl: string
}

let settings: HostSettings | undefined

export function hostSettings(): HostSettings {
  settings ??= JSON.parse(
    readFileSync(resolveResourcePath('../host-settings.json', './resources/host-settings.json'), 'utf8'),
  ) as HostSettings
  return settings
}
