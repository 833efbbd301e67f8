// Selects the models of a service by their purpose, and checks whether a service can be used.
import { textOf } from '../../../base/values'
import type {
  AgentModelType,
  AgentServiceModel,
  ServiceAvailability,
  StoredAgentService,
} from '../../../bridge/ai'
import { OLLAMA } from './default-services'

/** Image models also have the type "chat", but can't be used for chats. */
export const getChatModels = (service: StoredAgentService): AgentServiceModel[] =>
  modelsOf(service, 'chat').filter((model) => !model.supportsImageGeneration)

export const getAgentChatModels = (service: StoredAgentService): AgentServiceModel[] =>
  getChatModels(service).filter((model) => model.supportsTools !== false)

export const getEmbeddingModels = (service: StoredAgentService): AgentServiceModel[] =>
  modelsOf(service, 'embedding')

export const getRerankModels = (service: StoredAgentService): AgentServiceModel[] =>
  modelsOf(service, 'rerank')

const modelsOf = ({ models }: StoredAgentService, type: AgentModelType) =>
  models.filter((model) => model.type === type)

/** Returns the service that gets a text for which the user has chosen none. */
export const pickUnchosen = <Service extends StoredAgentService>(services: Service[]): Service | undefined =>
  services.find(({ isRestored }) => !isRestored)

/** Returns the service from a backup that a text in the value names, at any depth, and that the user hasn't chosen yet. */
export const findRestored = <Service extends StoredAgentService>(
  services: Service[],
  value: unknown,
): Service | undefined => services.find(({ id, isRestored }) => isRestored && holdsText(value, id))

const holdsText = (value: unknown, text: string): boolean =>
  typeof value === 'object' && value !== null
    ? Object.values(value).some((item) => holdsText(item, text))
    : textOf(value) === text

export const isServiceUsable = ({ id, needApiKey, apiKey }: StoredAgentService): boolean =>
  id === OLLAMA || !needApiKey || apiKey !== ''

export function getServiceAvailability(service: StoredAgentService): ServiceAvailability {
  const hasChatModel = getChatModels(service).length > 0
  const supportsProvider = hasChatModel && service.sdkBaseURL !== ''
  const supportsAgent = getAgentChatModels(service).length > 0 && service.agentBaseURL !== ''
  const unavailable = (unavailableReason: string): ServiceAvailability => ({
    available: false,
    unavailableReason,
    supportsAgent,
    supportsProvider,
  })
  if (!hasChatModel) return unavailable('No chat model')
  if (!supportsProvider && !supportsAgent) return unavailable('Missing endpoint configuration')
  if (!isServiceUsable(service)) return unavailable('Missing API Key')
  return { available: true, supportsAgent, supportsProvider }
}
