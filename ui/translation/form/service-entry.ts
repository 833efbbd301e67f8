import { type AgentService, getAgentModelName, getAgentServiceName } from '../../common/ai-services'
import type { NestedServiceEntry } from './nested-service-selector'

/** Converts an AI service to an entry of the panels' service menus. */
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
