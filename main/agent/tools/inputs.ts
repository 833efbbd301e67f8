// Shared parts of the tools' input schemas.
import { z } from 'zod'

export const optionalText = z.string().optional()
export const optionalFlag = z.boolean().optional()
export const optionalNumber = z.number().optional()
export const optionalMap = z.record(z.string(), z.unknown()).optional()

export const optionalInteger = (min: number, max = Number.MAX_SAFE_INTEGER) =>
  z.number().int().min(min).max(max).optional()

/** Returns the trimmed text, and throws when it is blank. */
export function requireText(value: string | undefined, name: string): string {
  const text = value?.trim()
  if (!text) throw new Error(`${name} is required`)
  return text
}
