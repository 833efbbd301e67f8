// Masks keys in the errors of plugins, which often contain a service's answer. Some services repeat a refused key
// there.
import { cloneDeepWith } from 'es-toolkit'
import { findSecrets } from '../../host'

/** Shorter values aren't masked, because they also occur inside ordinary words. */
const MIN_SECRET_CHARS = 6

export const secretsOf = (settings: unknown): string[] =>
  findSecrets(settings).filter((secret) => secret.length >= MIN_SECRET_CHARS)

const maskSecrets = (text: string, secrets: string[]): string =>
  secrets.reduce((masked, secret) => masked.replaceAll(secret, '***'), text)

/**
 * Masks the secrets in an error and its causes. The error is changed in place, so that it keeps its class and fields.
 */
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

/** Returns a copy of the data in which all secrets are masked. */
export const withoutSecrets = (data: unknown, secrets: string[]): unknown =>
  cloneDeepWith(data, (value) => {
    if (typeof value === 'string') return maskSecrets(value, secrets)
    if (!(value instanceof Error)) return undefined
    return Object.assign(new Error(maskSecrets(value.message, secrets)), {
      name: value.name,
      stack: maskSecrets(value.stack ?? '', secrets),
    })
  })
