// Routes a request for the hosted service to the client of its provider.
import { hostedAiBaseUrl } from '../../host'
import { getHostedApiSession, type HostedApiSession } from './account'
import { GeminiClient } from './clients/gemini-client'
import { HostedChatClient } from './clients/hosted-chat-client'
import type { PluginBase } from './clients/plugin-base'

const CONTEXT_TOKENS = 128_000

const NO_ACCOUNT = { success: false, error: 'No API data found' } as const

const aiChainMethodMap = {
  chat: 'chat',
  summarize: 'summarize',
  mindmap: 'generateMindMap',
  translate: 'translate',
} as const

type Operation = keyof typeof aiChainMethodMap
type Method<Name extends Operation> = PluginBase[(typeof aiChainMethodMap)[Name]]
type Request<Name extends Operation> = Parameters<Method<Name>>[0]
type Result<Name extends Operation> = Awaited<ReturnType<Method<Name>>>

/** Returns "gpt" for "Sivu/gpt", and undefined for the id of a plugin, even one such as "SivuOcr". */
export function hostedProviderOf(pluginId: string): string | undefined {
  const [product, provider, ...more] = pluginId.split('/')
  return product?.includes('Sivu') && more.length === 0 ? provider : undefined
}

/** Returns null for an unknown provider or operation. */
export async function hostedServiceCall<Name extends Operation>(
  request: Request<Name> & { provider: string },
  operation: Name,
): Promise<Result<Name> | typeof NO_ACCOUNT | null> {
  const session = getHostedApiSession()
  if (!session) return NO_ACCOUNT
  const client = clientOf(request.provider, session)
  if (!client || !Object.hasOwn(aiChainMethodMap, operation)) return null
  // The compiler can't infer that the method and the request belong to the same operation.
  const method = client[aiChainMethodMap[operation]] as (request: Request<Name>) => Promise<Result<Name>>
  return method.call(client, { ...request, config: { maxTokens: CONTEXT_TOKENS } })
}

/** `type` is the kind of the request to stop, such as "chat" or "translate". */
export function hostedServiceCancel(request: { provider: string; type: string; signalId?: string }) {
  const session = getHostedApiSession()
  if (!session) return NO_ACCOUNT
  clientOf(request.provider, session)?.cancelRequest(request.type, request.signalId)
  return null
}

function clientOf(provider: string, { key, bearerKey }: HostedApiSession): PluginBase | undefined {
  const config = { baseURL: hostedAiBaseUrl, apiKey: key }
  if (provider === 'gemini') return GeminiClient.getInstance(config)
  if (provider === 'gpt' || provider === 'deepseek')
    return HostedChatClient.getInstance({ ...config, bearerKey })
}
