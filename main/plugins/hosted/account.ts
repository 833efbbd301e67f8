// Reads the account for the hosted AI service from environment variables, because there is no sign-in.
import { textOf } from '../../../base/values'
import { hostedAiBaseUrl, isUnconfiguredEndpoint } from '../../host'

export interface HostedApiSession {
  key: string
  /** The key for the chat-completions endpoint, which may differ from the other one. */
  bearerKey: string
}

/** Returns undefined when the address or the key is not configured. Nothing is sent to the service then. */
export function getHostedApiSession(): HostedApiSession | undefined {
  const key = textOf(process.env.SIVU_API_KEY)
  if (!key || isUnconfiguredEndpoint(hostedAiBaseUrl)) return undefined
  return { key, bearerKey: textOf(process.env.SIVU_API_BEARER_KEY) || key }
}
