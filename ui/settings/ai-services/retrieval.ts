// A choice among the services that can search documents that holds.
import {
  type AgentService,
  listSearchServices,
  pickPreferredServiceModel,
  type QARetrievalSettings,
} from '../../common/ai-services'

/** Where none is chosen, the first that is there. */
export const correctRetrieval = (
  settings: QARetrievalSettings,
  services: readonly AgentService[],
): QARetrievalSettings => ({
  ...settings,
  embedding: correctChoice(settings.embedding, listSearchServices(services, 'embedding')),
  rerank: { ...settings.rerank, ...correctChoice(settings.rerank, listSearchServices(services, 'rerank')) },
})

function correctChoice({ serviceId, modelId }: QARetrievalSettings['embedding'], services: AgentService[]) {
  const choice = pickPreferredServiceModel(services, serviceId, modelId)
  return { serviceId: choice?.service.id ?? serviceId, modelId: choice?.model.id ?? modelId }
}
