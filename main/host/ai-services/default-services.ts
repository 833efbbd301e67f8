// The services that are listed for every user. They only need a key.
import type { StoredAgentService } from '../../../bridge/ai'

/**
 * Holds only what differs between the services; normalizeService completes the rest. An entry gets
 * its id as provider, "openai" as chat strategy and, since isDefaultService knows the id, custom =
 * false. A model without a type becomes a chat model with tools, so an embedding model has to be
 * marked, or it would be offered for chats. An empty agentBaseURL stays empty here, and
 * getServiceAvailability then reports supportsAgent as false. In allServices a stored service with
 * the same id replaces the whole entry and keeps its place, unless it is a restored one.
 */
type DefaultService = Pick<
  StoredAgentService,
  'id' | 'name' | 'description' | 'sdkBaseURL' | 'agentBaseURL'
> & { models: { id: string; name: string; type?: 'embedding' }[] }

/**
 * This id switches on special treatment elsewhere: normalizeService cuts the address to its origin
 * and asks for no key by default, and isServiceUsable accepts the service without one. It has to
 * stay as slugifyServiceId would return it, in lower case without spaces, or these comparisons
 * would fail.
 */
export const OLLAMA = 'ollama'
export const OLLAMA_URL = 'http://127.0.0.1:11434'

/** The services in the order in which they are listed. */
export const defaultServices: readonly DefaultService[] = [
  {
    id: 'openai',
    name: 'OpenAI',
    description: 'OpenAI official API',
    sdkBaseURL: 'https://api.openai.com/v1',
    agentBaseURL: '',
    models: [
      { id: 'gpt-5.2', name: 'GPT-5.2' },
      { id: 'gpt-5-mini', name: 'GPT-5 Mini' },
      { id: 'text-embedding-3-large', name: 'Text Embedding 3 Large', type: 'embedding' },
    ],
  },
  {
    id: 'anthropic',
    name: 'Anthropic',
    description: 'Anthropic official API with OpenAI compatibility',
    sdkBaseURL: 'https://api.anthropic.com/v1',
    agentBaseURL: 'https://api.anthropic.com',
    models: [
      { id: 'claude-opus-4-1-20250805', name: 'Claude Opus 4.1' },
      { id: 'claude-sonnet-4-20250514', name: 'Claude Sonnet 4' },
      { id: 'claude-3-5-haiku-latest', name: 'Claude 3.5 Haiku' },
    ],
  },
  {
    id: 'openrouter',
    name: 'OpenRouter',
    description: 'OpenRouter unified gateway',
    sdkBaseURL: 'https://openrouter.ai/api/v1',
    agentBaseURL: 'https://openrouter.ai/api',
    models: [
      { id: 'openrouter/auto', name: 'OpenRouter Auto' },
      { id: 'openai/gpt-5-mini', name: 'OpenAI GPT-5 Mini' },
      { id: 'anthropic/claude-opus-4.6', name: 'Claude Opus 4.6' },
    ],
  },
  {
    id: 'deepseek',
    name: 'DeepSeek',
    description: 'DeepSeek official API',
    sdkBaseURL: 'https://api.deepseek.com',
    agentBaseURL: 'https://api.deepseek.com/anthropic',
    models: [
      { id: 'deepseek-chat', name: 'DeepSeek Chat' },
      { id: 'deepseek-reasoner', name: 'DeepSeek Reasoner' },
    ],
  },
  {
    id: 'groq',
    name: 'Groq',
    description: 'Groq official API',
    sdkBaseURL: 'https://api.groq.com/openai/v1',
    agentBaseURL: '',
    models: [
      { id: 'openai/gpt-oss-120b', name: 'GPT-OSS 120B' },
      { id: 'openai/gpt-oss-20b', name: 'GPT-OSS 20B' },
      { id: 'llama-3.3-70b-versatile', name: 'Llama 3.3 70B Versatile' },
    ],
  },
  {
    id: 'mistral',
    name: 'Mistral',
    description: 'Mistral official API',
    sdkBaseURL: 'https://api.mistral.ai/v1',
    agentBaseURL: '',
    models: [
      { id: 'mistral-large-2512', name: 'Mistral Large 25.12' },
      { id: 'mistral-medium-2508', name: 'Mistral Medium 25.08' },
      { id: 'mistral-small-2506', name: 'Mistral Small 25.06' },
    ],
  },
  {
    id: 'xai',
    name: 'xAI',
    description: 'xAI official API',
    sdkBaseURL: 'https://api.x.ai/v1',
    agentBaseURL: '',
    models: [
      { id: 'grok-4', name: 'Grok 4' },
      { id: 'grok-4-1-fast-reasoning', name: 'Grok 4.1 Fast Reasoning' },
    ],
  },
  {
    id: 'qwen',
    name: 'Qwen (DashScope)',
    description: 'Alibaba Cloud DashScope OpenAI-compatible endpoint',
    sdkBaseURL: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    agentBaseURL: 'https://dashscope.aliyuncs.com/apps/anthropic',
    models: [
      { id: 'qwen3-max-2026-01-23', name: 'Qwen3 Max' },
      { id: 'qwen3.5-plus', name: 'Qwen3.5 Plus' },
      { id: 'qwen3-coder-next', name: 'Qwen3 Coder Next' },
    ],
  },
  {
    id: 'zhipu',
    name: 'Zhipu AI',
    description: 'Zhipu BigModel OpenAI-compatible API',
    sdkBaseURL: 'https://open.bigmodel.cn/api/paas/v4',
    agentBaseURL: 'https://api.z.ai/api/anthropic',
    models: [
      { id: 'glm-4.5', name: 'GLM-4.5' },
      { id: 'glm-4.5-air', name: 'GLM-4.5 Air' },
      { id: 'glm-4-flash', name: 'GLM-4 Flash' },
    ],
  },
  {
    id: 'siliconflow',
    name: 'SiliconFlow',
    description: 'SiliconFlow OpenAI/Anthropic compatible API',
    sdkBaseURL: 'https://api.siliconflow.cn/v1',
    agentBaseURL: 'https://api.siliconflow.cn',
    models: [
      { id: 'Pro/zai-org/GLM-4.7', name: 'GLM-4.7 (Pro)' },
      { id: 'moonshotai/Kimi-K2-Instruct-0905', name: 'Kimi K2 Instruct' },
      { id: 'deepseek-ai/DeepSeek-V3.2-Exp', name: 'DeepSeek V3.2 Exp' },
    ],
  },
  {
    id: OLLAMA,
    name: 'Ollama',
    description: 'Local Ollama service',
    sdkBaseURL: OLLAMA_URL,
    agentBaseURL: OLLAMA_URL,
    models: [],
  },
]

export const isDefaultService = (id: string): boolean => defaultServices.some((service) => service.id === id)
