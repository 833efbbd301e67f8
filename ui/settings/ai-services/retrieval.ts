// Selects services for document search if the user has chosen none.
import {
  type AgentService,
  listSearchServices,
  pickPreferredServiceModel,
  type QARetrievalSettings,
} from '../../common/ai-services'

/** A chosen service is kept even if it can't be used now. Without a choice the first usable one is taken. */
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
