// Which of the AI services and their models can be offered for a purpose. The host lists them all.
import type { AgentModelType, AgentService, AgentServiceModel } from '../../bridge/ai'

export type { AgentModelType, AgentService, AgentServiceModel }

/** What a model is offered for. A model that draws pictures is never offered for chats. */
export type AgentModelKind = AgentModelType | 'image'

type ModelTraits = Partial<Pick<AgentServiceModel, 'category' | 'supportsImageGeneration'>> & {
  type?: string
}

export function normalizeAgentModelType(model: ModelTraits): AgentModelKind {
  const stated = (model.type || model.category || '').toLowerCase()
  if (stated.includes('embedding')) return 'embedding'
  if (stated.includes('rerank')) return 'rerank'
  return model.supportsImageGeneration ? 'image' : 'chat'
}

/** Ollama runs on this machine and takes no key. */
export const canUseServiceWithApiKey = (service?: Partial<AgentService> | null): boolean =>
  Boolean(service) &&
  (service?.id === 'ollama' || service?.needApiKey === false || Boolean(service?.apiKey?.trim()))

export const getServiceModelsByType = (
  service: Partial<AgentService> | null | undefined,
  type: AgentModelKind,
  { requireTools = false } = {},
): AgentServiceModel[] =>
  (service?.models ?? []).filter(
    (model) =>
      normalizeAgentModelType(model) === type &&
      !(requireTools && type === 'chat' && model.supportsTools === false),
  )

/** The usable services, each with its models of that type only. */
export const filterServicesByModelType = (
  services: readonly AgentService[],
  type: AgentModelKind,
  { requireConfiguredApiKey = true, requireAgentSupport = false, requireTools = false } = {},
): AgentService[] =>
  services
    .map((service) => ({ ...service, models: getServiceModelsByType(service, type, { requireTools }) }))
    .filter(
      (service) =>
        service.available !== false &&
        service.models.length > 0 &&
        !(requireAgentSupport && type === 'chat' && service.supportsAgent === false) &&
        (!requireConfiguredApiKey || canUseServiceWithApiKey(service)),
    )

/**
 * The services with a model for search. The host needs only their address and key, so a service that is unavailable for chats
 * counts too.
 */
export const listSearchServices = (
  services: readonly AgentService[],
  type: 'embedding' | 'rerank',
): AgentService[] =>
  services
    .filter((service) => service.sdkBaseURL?.trim() && canUseServiceWithApiKey(service))
    .map((service) => ({ ...service, models: getServiceModelsByType(service, type) }))
    .filter(({ models }) => models.length > 0)

export interface ServiceNeeds {
  /** The service must work in agent mode, which needs tools. */
  requireAgentSupport?: boolean
  /** The service must accept direct requests, outside agent mode. */
  requireProviderSupport?: boolean
}

/** The services that a selector offers, each with its models of that type. The needs apply to chats only. */
export function listSelectableServices(
  services: readonly AgentService[],
  type: AgentModelType,
  { requireAgentSupport = false, requireProviderSupport = false }: ServiceNeeds = {},
): AgentService[] {
  const usable = filterServicesByModelType(services, type, {
    requireAgentSupport,
    requireTools: requireAgentSupport,
  })
  return requireProviderSupport && type === 'chat'
    ? usable.filter(({ supportsProvider }) => supportsProvider !== false)
    : usable
}

/**
 * Returns the chosen service and model, or the first ones if none is chosen. A chosen service that can't be used is
 * never replaced by another one, which would receive texts that were meant for the first.
 */
export function pickPreferredServiceModel(
  services: readonly AgentService[],
  serviceId?: string,
  modelId?: string,
): { service: AgentService; model: AgentServiceModel } | null {
  const service = services.find(({ id, isRestored }) => (serviceId ? id === serviceId : !isRestored))
  const model = service?.models?.find(({ id }) => id === modelId) ?? service?.models?.[0]
  return service && model ? { service, model } : null
}

export const getAgentServiceName = ({ name, provider, id }: AgentService): string => name || provider || id
export const getAgentModelName = ({ name, id }: AgentServiceModel): string => name || id

// Retrieval

export const DEFAULT_RETRIEVAL_RERANK_TOP_N = 6

export interface QARetrievalSettings {
  enabled: boolean
  embedding: { serviceId: string; modelId: string }
  rerank: { enabled: boolean; serviceId: string; modelId: string; topN: number }
}

/** Reads the stored setting `qaRetrieval`, and fills in what is missing or invalid. */
export function normalizeQARetrievalSettings(value: unknown): QARetrievalSettings {
  const { enabled, embedding, rerank } = toRecord(value)
  const { topN, enabled: isReranked, ...reranker } = toRecord(rerank)
  return {
    enabled: enabled === true,
    embedding: toChoice(toRecord(embedding)),
    rerank: {
      enabled: isReranked !== false,
      ...toChoice(reranker),
      topN: Math.max(1, Number(topN) || DEFAULT_RETRIEVAL_RERANK_TOP_N),
    },
  }
}

const toChoice = ({ serviceId, modelId }: Record<string, unknown>) => ({
  serviceId: toText(serviceId),
  modelId: toText(modelId),
})

const toRecord = (value: unknown) => (value ?? {}) as Record<string, unknown>
const toText = (value: unknown) => (value == null ? '' : String(value).trim())
