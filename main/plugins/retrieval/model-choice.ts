// Chooses the models for embeddings and for reranking.

import { CodedError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { AgentServiceModel, StoredAgentService } from '../../../bridge/ai'
import { readSetting } from '../../host'
import { getEmbeddingModels, getRerankModels, isServiceUsable, listServices, pickUnchosen } from '../services'

export interface ModelChoice {
  service: StoredAgentService
  modelId: string
  /** The path of the folder that contains the model's vectors. */
  modelKey: string
}

interface Wanted {
  serviceId?: string
  modelId?: string
}

export async function resolveEmbeddingService(wanted: Wanted): Promise<ModelChoice> {
  const choice = await choose(getEmbeddingModels, wanted, readSetting('qaRetrieval')?.embedding)
  if (choice) return choice
  throw new CodedError('noEmbeddingService', {})
}

/** Returns undefined when no service has a reranking model. */
export const resolveRerankService = (wanted: Wanted): Promise<ModelChoice | undefined> =>
  choose(getRerankModels, wanted, readSetting('qaRetrieval')?.rerank)

async function choose(
  modelsOf: (service: StoredAgentService) => AgentServiceModel[],
  wanted: Wanted,
  setting: Wanted = {},
): Promise<ModelChoice | undefined> {
  const services = (await listServices()).filter(
    (service) => service.sdkBaseURL && isServiceUsable(service) && modelsOf(service).length > 0,
  )
  const serviceId = textOf(wanted.serviceId) || textOf(setting.serviceId)
  // There is no fallback to another service, because the text of a document may only be sent to the chosen one.
  const service = serviceId ? services.find(({ id }) => id === serviceId) : pickUnchosen(services)
  const models = service ? modelsOf(service) : []
  const modelId = textOf(wanted.modelId) || textOf(setting.modelId)
  const model = models.find(({ id }) => id === modelId) ?? models[0]
  return service && model && { service, modelId: model.id, modelKey: `${service.id}/${model.id}` }
}
