import { type AgentService, getAgentModelName, getAgentServiceName } from '../../common/ai-services'
import type { NestedServiceEntry } from './nested-service-selector'

/** One of the user's AI services as the menus of the panels offer it. */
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
