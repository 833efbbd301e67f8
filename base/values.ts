// Narrowing of values whose type is unknown: parsed JSON, caught errors.

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Returns a string trimmed, a number as text, and "" for everything else. */
export function textOf(value: unknown): string {
  if (typeof value === 'number') return String(value)
  return typeof value === 'string' ? value.trim() : ''
}

/** Returns the first text that `textOf` finds in the values, or "". */
export const firstText = (...values: unknown[]): string => values.map(textOf).find(Boolean) ?? ''

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

export const messageOf = (error: unknown): string =>
  error instanceof Error ? error.message : String(error ?? '')

export const toError = (reason: unknown): Error =>
  reason instanceof Error ? reason : new Error(String(reason))
