// The user's AI services as the panels offer them.
import { useEffect, useState } from 'react'
import { type AgentService, getAgentModelName, getAgentServiceName } from '../../common/ai-services'
import { customEvents, eventBus } from '../../common/events'
import { host } from '../../common/host'
import type { NestedServiceEntry } from './nested-service-selector'

/** All services, usable or not. Undefined until the host has answered; empty after a failure. */
export function useAgentServices(): AgentService[] | undefined {
  const [services, setServices] = useState<AgentService[]>()
  useEffect(() => {
    let latestRequest = 0
    const load = async () => {
      const request = ++latestRequest
      const reply = await host.agent.getServices().catch((error) => console.warn('No AI services:', error))
      if (request === latestRequest) setServices((reply?.success && reply.data) || [])
    }
    void load()
    return eventBus.on(customEvents.agentServicesUpdated, load)
  }, [])
  return services
}

export const toServiceEntry = (service: AgentService): NestedServiceEntry => ({
  id: service.id,
  iconServiceId: service.id,
  name: getAgentServiceName(service),
  models: service.models.map((model) => ({
    id: model.id,
    name: getAgentModelName(model),
    description: model.description,
  })),
})
