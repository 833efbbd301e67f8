// Which model makes documents searchable, and which one judges what was found.

import { CodedError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { AgentServiceModel, StoredAgentService } from '../../../bridge/ai'
import { readSetting } from '../../host'
import { getEmbeddingModels, getRerankModels, isServiceUsable, listServices } from '../services'

export interface ModelChoice {
  service: StoredAgentService
  modelId: string
  /** Names the folder of the model's vectors. */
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

/** Undefined when no service has such a model. */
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
  const service = byId(services, textOf(wanted.serviceId) || textOf(setting.serviceId))
  const model = service && byId(modelsOf(service), textOf(wanted.modelId) || textOf(setting.modelId))
  return model && { service, modelId: model.id, modelKey: `${service.id}/${model.id}` }
}

/** The first one when the wanted one is missing. */
const byId = <T extends { id: string }>(list: T[], id: string): T | undefined =>
  list.find((one) => one.id === id) ?? list[0]
