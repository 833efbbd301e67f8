// Completes the fields of a service, which come from the user, from the file or from earlier versions.
import { firstText, textOf } from '../../../base/values'
import type { AgentModelType, AgentServiceModel, StoredAgentService } from '../../../bridge/ai'
import type { OpenRecord } from '../../../bridge/records'
import { isDefaultService, OLLAMA } from './default-services'

/** Any field may be missing or contain any value. */
type GivenService = Partial<Record<keyof StoredAgentService, unknown>>

export function normalizeService(given: GivenService): StoredAgentService {
  const id = slugifyServiceId(firstText(given.id, given.provider, given.name)) || 'service'
  const custom = typeof given.custom === 'boolean' ? given.custom : !isDefaultService(id)
  const sdkBaseURL = id === OLLAMA ? ollamaOrigin(textOf(given.sdkBaseURL)) : textOf(given.sdkBaseURL)
  return {
    id,
    name: firstText(given.name, given.provider, id),
    provider: firstText(given.provider, id),
    description: textOf(given.description),
    apiKey: textOf(given.apiKey),
    needApiKey: typeof given.needApiKey === 'boolean' ? given.needApiKey : id !== OLLAMA,
    sdkBaseURL,
    agentBaseURL: agentBaseUrl(id, custom, sdkBaseURL, textOf(given.agentBaseURL)),
    imageBaseURL: textOf(given.imageBaseURL),
    chatStrategy: firstText(given.chatStrategy, 'openai'),
    imageStrategy: firstText(given.imageStrategy, 'https'),
    models: listOf(given.models).flatMap(normalizeModel),
    custom,
    ...(given.isRestored === true && { isRestored: true }),
  }
}

export const slugifyServiceId = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')

const providerAliases: Record<string, string | undefined> = {
  claude: 'anthropic',
  dashscope: 'qwen',
  zhipuai: 'zhipu',
  siliconflowai: 'siliconflow',
}

/** In earlier versions, each provider was a plugin. Returns the id of the service that has taken its place. */
export function serviceIdOfPlugin(pluginId: string): string {
  const slug = slugifyServiceId(pluginId)
  return providerAliases[slug] ?? slug
}

const listOf = (value: unknown): OpenRecord[] =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'object' && item !== null) : []

function normalizeModel({ supportsReasoning, ...given }: OpenRecord): AgentServiceModel[] {
  const id = firstText(given.id, given.name)
  if (!id) return []
  const type = classifyModelType(given)
  return [
    {
      ...given,
      id,
      name: firstText(given.name, id),
      type,
      category: firstText(given.category, type),
      supportsImageGeneration: given.supportsImageGeneration === true,
      supportsTools: type === 'chat' && given.supportsTools !== false,
    },
  ]
}

function classifyModelType(model: OpenRecord): AgentModelType {
  const kind = firstText(model.type, model.category).toLowerCase()
  if (kind.includes('embedding')) return 'embedding'
  return kind.includes('rerank') ? 'rerank' : 'chat'
}

/** Ollama offers both interfaces at the root of its address. */
function ollamaOrigin(url: string): string {
  return URL.canParse(url) ? originOf(url) : url.replace(/\/v1\/?$/i, '')
}

/**
 * `URL.origin` can't be used here, because it is "null" for an address without "http://", such as "localhost:11434".
 */
const originOf = (url: string): string => {
  const { protocol, host } = new URL(url)
  return host ? `${protocol}//${host}` : url.replace(/\/v1\/?$/i, '')
}

function agentBaseUrl(id: string, custom: boolean, sdkUrl: string, agentUrl: string): string {
  if (id === OLLAMA) return agentUrl || sdkUrl
  return custom ? deriveAgentBaseUrl(sdkUrl) : agentUrl
}

/** Services with both interfaces usually have them at addresses that only differ in their ends. */
export function deriveAgentBaseUrl(sdkUrl: string): string {
  const text = sdkUrl.trim()
  if (!URL.canParse(text)) return withoutOpenAiEnd(text).trim()
  const url = new URL(text)
  url.pathname = withoutOpenAiEnd(url.pathname) || '/'
  url.search = ''
  url.hash = ''
  return url.href.replace(/\/+$/, '')
}

const withoutOpenAiEnd = (path: string): string =>
  path
    .replace(/\/(chat\/completions|responses)\/?$/i, '')
    .replace(/\/v1\/?$/i, '')
    .replace(/\/+$/, '')
