// Which service and model the user last chose for each kind of use. All selectors of the same use share the choice.
import { z } from 'zod/mini'
import type { AgentModelType, ServiceNeeds } from '../ai-services'

export const SERVICE_SELECTOR_CACHE_KEY = 'sivu:agent-service-selector:last'

export interface ServiceModelChoice {
  serviceId: string
  modelId: string
}

const storedId = z.pipe(
  z.pipe(z.union([z.string(), z.number()]), z.transform(String)),
  z.string().check(z.minLength(1)),
)
const storedChoice = z.object({ serviceId: storedId, modelId: storedId })
const storedChoices = z.record(z.string(), z.unknown())

export function serviceMemoryKey(
  type: AgentModelType,
  { requireAgentSupport, requireProviderSupport }: ServiceNeeds,
): string {
  const use = requireAgentSupport ? 'agent' : requireProviderSupport ? 'service' : 'all'
  return `${type}:${use}`
}

export const readServiceChoice = (memoryKey: string): ServiceModelChoice | undefined =>
  storedChoice.safeParse(readChoices()[memoryKey]).data

export function rememberServiceChoice(memoryKey: string, { serviceId, modelId }: ServiceModelChoice) {
  if (!serviceId || !modelId) return
  try {
    const choices = { ...readChoices(), [memoryKey]: { serviceId, modelId } }
    localStorage.setItem(SERVICE_SELECTOR_CACHE_KEY, JSON.stringify(choices))
  } catch {
    // Without storage the next selector starts with the first service.
  }
}

function readChoices(): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(SERVICE_SELECTOR_CACHE_KEY) ?? '{}')
    return storedChoices.safeParse(stored).data ?? {}
  } catch {
    return {}
  }
}
