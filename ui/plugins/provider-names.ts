import { type AgentService, getAgentServiceName } from '../common/ai-services'
import { getPluginTitle } from './plugin-records'
import type { PluginStore } from './plugin-store'

/** The names of all installed plugins and all AI services, by their ids. */
export const providerNames = (
  { mainConfig }: Pick<PluginStore, 'mainConfig'>,
  services: AgentService[] = [],
  language = 'en',
) =>
  new Map([
    ...services.map((service) => [service.id, getAgentServiceName(service)] as const),
    ...[...mainConfig].map(([id, manifest]) => [id, getPluginTitle(manifest, language)] as const),
  ])
