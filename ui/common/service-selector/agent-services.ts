import { useCallback, useEffect, useRef, useState } from 'react'
import type { AgentService } from '../ai-services'
import { customEvents, eventBus } from '../events'
import { host, type Sivu } from '../host'

/** Returns all AI services, usable or not. If the host fails to list them there are none, and screens offer the settings. */
export async function loadAgentServices({ agent }: Pick<Sivu, 'agent'>): Promise<AgentService[]> {
  try {
    const reply = await agent.getServices()
    return reply.success && Array.isArray(reply.data) ? reply.data : []
  } catch (error) {
    console.error('The AI services could not be listed:', error)
    return []
  }
}

/** Reloads the services whenever they change. `services` is undefined until the host has answered. */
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
