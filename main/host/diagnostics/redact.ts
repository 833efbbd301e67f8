/*
 * Masks secrets in nested values for the log, and collects secret texts from such values. Both
 * walks start with a flag that is false, and hand it down: below a key that looks secret it stays
 * true, whatever the inner keys are called. The copying walk also masks logins inside addresses,
 * under whatever key they stand.
 */
import { maskProxyPassword } from '../../../base/proxy-login'

const SECRET_KEY = /apikey|token|authorization|password|secret/i
const ADDRESS_LOGIN = /:\/\/[^/\n]*@/g

/** Returns a copy for the log that masks all texts below secret-like keys. Numbers, such as token counts, stay. */
export const redactSecrets = (value: unknown): unknown => copy(value, false)

function copy(value: unknown, isSecret: boolean): unknown {
  if (typeof value === 'string') return isSecret && value ? '***' : value.replace(ADDRESS_LOGIN, '://***@')
  if (Array.isArray(value)) return value.map((item) => copy(item, isSecret))
  // Errors and other class instances pass through as the same object, so the logger can still
  // recognise an Error when it writes JSON.
  if (!isPlainObject(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, inner]) => [
      key,
      copy(
        key === 'hostname' && typeof inner === 'string' ? maskProxyPassword(inner) : inner,
        isSecret || isSecretKey(key),
      ),
    ]),
  )
}

/** Returns the texts that `redactSecrets` would mask. */
export function findSecrets(value: unknown): string[] {
  const secrets: string[] = []
  // Without this, a value that contains itself would be visited forever.
  const seen = new Set<unknown>()
  const visit = (inner: unknown, isSecret: boolean) => {
    if (typeof inner === 'string' && inner && isSecret) secrets.push(inner)
    if (!(Array.isArray(inner) || isPlainObject(inner)) || seen.has(inner)) return
    seen.add(inner)
    for (const [key, item] of Object.entries(inner)) visit(item, isSecret || isSecretKey(key))
  }
  visit(value, false)
  return secrets
}

/**
 * Dropping dashes and underscores lets one pattern match "api_key" and "X-Api-Key".
 */
const isSecretKey = (key: string) => SECRET_KEY.test(key.replace(/[-_]/g, ''))

function isPlainObject(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}
