import { useCallback, useEffect, useRef, useState } from 'react'
import type { AgentService } from '../ai-services'
import { customEvents, eventBus } from '../events'
import { host, type Sivu } from '../host'

/** All AI services, usable or not. When the host can't list them there are none, and screens lead to the settings. */
export async function loadAgentServices({ agent }: Pick<Sivu, 'agent'>): Promise<AgentService[]> {
  try {
    const reply = await agent.getServices()
    return reply.success && Array.isArray(reply.data) ? reply.data : []
  } catch (error) {
    console.error('The AI services could not be listed:', error)
    return []
  }
}

/** Lists the services anew whenever they change. They are undefined until the host has answered. */
export function useAgentServices(): { services: AgentService[] | undefined; reload(): void } {
  const [services, setServices] = useState<AgentService[]>()
  const latestRequest = useRef(0)
  const reload = useCallback(async () => {
    const request = ++latestRequest.current
    const loaded = await loadAgentServices(host)
    if (request === latestRequest.current) setServices(loaded)
  }, [])
  useEffect(() => {
    void reload()
    return eventBus.on(customEvents.agentServicesUpdated, reload)
  }, [reload])
  return { services, reload }
}
