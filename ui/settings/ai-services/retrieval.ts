// Which services can search documents, and a choice among them that holds.
import type { AgentModelType, AgentService, QARetrievalSettings } from '../../common/ai-services'
import { canUseServiceWithApiKey, pickPreferredServiceModel } from '../../common/ai-services'
import { normalizeModelType } from './service-records'

/** The host reaches them by address and key alone, whatever it says of their use in chats. */
export const servicesFor = (type: AgentModelType, services: readonly AgentService[]): AgentService[] =>
  services
    .filter((service) => service.sdkBaseURL.trim() && canUseServiceWithApiKey(service))
    .map((service) => ({
      ...service,
      models: service.models.filter((model) => normalizeModelType(model) === type),
    }))
    .filter(({ models }) => models.length > 0)

/** Where none is chosen, the first that is there. */
export const correctRetrieval = (
  settings: QARetrievalSettings,
  services: readonly AgentService[],
): QARetrievalSettings => ({
  ...settings,
  embedding: correctChoice(settings.embedding, servicesFor('embedding', services)),
  rerank: { ...settings.rerank, ...correctChoice(settings.rerank, servicesFor('rerank', services)) },
})

function correctChoice({ serviceId, modelId }: QARetrievalSettings['embedding'], services: AgentService[]) {
  const choice = pickPreferredServiceModel(services, serviceId, modelId)
  return { serviceId: choice?.service.id ?? serviceId, modelId: choice?.model.id ?? modelId }
}
