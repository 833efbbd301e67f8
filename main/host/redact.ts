/**
 * Rebuilds arrays and plain objects recursively, so the caller's value stays unchanged, and
 * decides by the key whether a text is masked.
 */
const SECRET_KEY = /apikey|token|authorization|password|secret/i

/** A copy for the log, with the texts under secret-like keys masked. */
export function redactSecrets(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(redactSecrets)
  if (!isPlainObject(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, redactEntry(key, inner)]))
}

function redactEntry(key: string, value: unknown): unknown {
  if (!SECRET_KEY.test(key)) return redactSecrets(value)
  // An empty text stays visible, which shows in the log that nothing was set.
  return typeof value === 'string' && value !== '' ? '***' : value
}

function isPlainObject(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false
  const prototype = Object.getPrototypeOf(value)
  // Class instances such as dates or errors are returned as they are, because rebuilding them from
  // their entries would lose their content.
  return prototype === Object.prototype || prototype === null
}
