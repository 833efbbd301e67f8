// Plugins put what a service answered into their errors, and services quote the key that they have refused.
import { cloneDeepWith } from 'es-toolkit'
import { findSecrets } from '../../host'

/** Masking shorter values would only garble the message. */
const MIN_SECRET_CHARS = 6

export const secretsOf = (settings: unknown): string[] =>
  findSecrets(settings).filter((secret) => secret.length >= MIN_SECRET_CHARS)

const maskSecrets = (text: string, secrets: string[]): string =>
  secrets.reduce((masked, secret) => masked.replaceAll(secret, '***'), text)

/** Changes an error in place, with its causes, so that its class and fields stay. */
export function maskError(error: unknown, secrets: string[]): unknown {
  if (!(error instanceof Error)) return withoutSecrets(error, secrets)
  const seen = new Set<unknown>()
  for (let link: unknown = error; link instanceof Error && !seen.has(link); link = link.cause) {
    seen.add(link)
    Reflect.set(link, 'stack', maskSecrets(link.stack ?? '', secrets))
    Reflect.set(link, 'message', maskSecrets(link.message, secrets))
    if ('detail' in link) Reflect.set(link, 'detail', withoutSecrets(link.detail, secrets))
  }
  return error
}

/** Returns a copy in which no text shows a secret. */
export const withoutSecrets = (data: unknown, secrets: string[]): unknown =>
  cloneDeepWith(data, (value) => {
    if (typeof value === 'string') return maskSecrets(value, secrets)
    if (!(value instanceof Error)) return undefined
    return Object.assign(new Error(maskSecrets(value.message, secrets)), {
      name: value.name,
      stack: maskSecrets(value.stack ?? '', secrets),
    })
  })
