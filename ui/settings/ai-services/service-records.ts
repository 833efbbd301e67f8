// Brings the services of the host's file into the form that the settings need, even if fields are missing or invalid.
import { textOf } from '../../../base/values'
import type { AgentService, AgentServiceModel, StoredAgentService } from '../../../bridge/ai'
import { type AgentModelType, normalizeAgentModelType } from '../../common/ai-services'
import type { TextPair } from '../../common/texts'

export const OLLAMA = 'ollama'

export const MODEL_CATEGORY_OPTIONS: { value: AgentModelType; label: TextPair }[] = [
  { value: 'chat', label: ['sivu777', '问答'] },
  { value: 'embedding', label: ['sivu78', 'Embedding'] },
  { value: 'rerank', label: ['sivu79', 'Rerank'] },
]

type GivenModel = Partial<AgentServiceModel>

/** Models that generate images count as chat models here. */
function normalizeModelType(model: GivenModel): AgentModelType {
  const kind = normalizeAgentModelType(model)
  return kind === 'image' ? 'chat' : kind
}

export const getModelCategoryLabel = (model: GivenModel): TextPair =>
  MODEL_CATEGORY_OPTIONS.find(({ value }) => value === normalizeModelType(model))?.label ?? [
    'sivu777',
    '问答',
  ]

export function normalizeModel({ supportsReasoning, ...model }: GivenModel): AgentServiceModel {
  const type = normalizeModelType(model)
  const givenId = textOf(model.id) || textOf(model.value) || textOf(model.name)
  const name = textOf(model.name) || givenId
  const id = givenId || `model-${Date.now()}`
  return {
    ...model,
    id,
    name: name || id,
    type,
    category: type,
    custom: model.custom ?? true,
    supportsTools: type === 'chat' && model.supportsTools !== false,
    supportsImageGeneration: model.supportsImageGeneration === true,
  }
}

export function normalizeService(service: AgentService): AgentService {
  const id = textOf(service.id) || textOf(service.provider) || slugify(service.name || 'service')
  return {
    ...service,
    id,
    name: textOf(service.name) || textOf(service.provider) || id || 'Service',
    provider: textOf(service.provider) || id,
    description: service.description ?? '',
    apiKey: service.apiKey ?? '',
    needApiKey: service.needApiKey ?? id !== OLLAMA,
    sdkBaseURL: textOf(service.sdkBaseURL),
    agentBaseURL: getAgentEndpoint(service),
    chatStrategy: service.chatStrategy === 'https' ? 'https' : 'openai',
    imageStrategy: service.imageStrategy === 'openai' ? 'openai' : 'https',
    models: Array.isArray(service.models) ? service.models.map(normalizeModel) : [],
  }
}

export function getAgentEndpoint(service: Partial<StoredAgentService>): string {
  const isOllama = (textOf(service.id) || textOf(service.provider)) === OLLAMA
  return isOllama
    ? deriveOllamaAgentBaseURL(textOf(service.sdkBaseURL), textOf(service.agentBaseURL))
    : textOf(service.agentBaseURL)
}

/** Derives the address for agents from Ollama's address for chats: agents use the root of the server. */
export function deriveOllamaAgentBaseURL(sdkUrl: string, agentUrl: string): string {
  if (agentUrl || !sdkUrl) return agentUrl
  const { protocol, host } = URL.parse(sdkUrl) ?? {}
  return host ? `${protocol}//${host}` : sdkUrl.replace(/\/v1\/?$/i, '').trim()
}

/** Whether the user has added the service. Only these can be deleted and have an address that can be changed. */
export const isCustomService = ({ id, custom }: Pick<AgentService, 'id' | 'custom'>): boolean =>
  custom === true || /^(vi_|service-)/.test(id)

export const slugify = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
