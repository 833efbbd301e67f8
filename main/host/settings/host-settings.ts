// What the one who ships the application may set for the host; the user never does.
import { readFileSync } from 'node:fs'
import { resolveResourcePath } from '../paths'

export interface HostSettings {
  /** 32 characters. Changing it makes the stored configuration of the plugins unreadable. */
  cipherKey: string
  /** 16 characters, the same for every file, also on other machines: backups carry the files along. */
  cipherVector: string
  /** The program that recognises text on macOS asks for it. */
  visionAccessCode: string
  /** The system is asked which proxy it would use for this address; many systems use one only for some. */
  proxyProbeUrl: string
  /** One request to it measures the proxy. */
  latencyTestUrl: string
  /** The project key of the usage analytics. Empty: no usage event ever leaves the machine. */
  analyticsKey: string
  /** Where usage events go; empty for the service's own address. */
  analyticsUrl: string
  /** Answers as JSON where its caller is. Empty: nobody is asked. */
  geolocationUrl: string
  /** The next three are written into video projects, for those who edit them. Nothing fetches them. */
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
