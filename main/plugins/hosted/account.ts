// The account at the hosted AI service. There is no sign-in: whoever has an account names it in the environment.
import { textOf } from '../../../base/values'
import { hostedAiBaseUrl, isUnnamedEndpoint } from '../../host'

export interface HostedApiSession {
  key: string
  /** The chat-completions endpoint may have a key of its own. */
  bearerKey: string
}

/** Returns undefined without an address or a key, so that nothing is sent to a service that nobody has named. */
export function getHostedApiSession(): HostedApiSession | undefined {
  const key = textOf(process.env.SIVU_API_KEY)
  if (!key || isUnnamedEndpoint(hostedAiBaseUrl)) return undefined
  return { key, bearerKey: textOf(process.env.SIVU_API_BEARER_KEY) || key }
}
