// Reads the fields of a record from a file or a model's answer, which may contain any value.
import { clamp, uniq } from 'es-toolkit'
import { isRecord, textOf } from '../../../base/values'

/** Returns "" for everything but texts and finite numbers. */
export const toText = (value: unknown): string =>
  typeof value === 'number' && !Number.isFinite(value) ? '' : textOf(value)

export const toOptionalText = (value: unknown): string | undefined => toText(value) || undefined

export const uniqueStrings = (value: unknown): string[] =>
  Array.isArray(value) ? uniq(value.map(toText).filter(Boolean)) : []

export const toNumber = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined

/** Limits a number to the range from 0 to 1. */
export function toShare(value: unknown): number | undefined {
  const number = toNumber(value)
  return number === undefined ? undefined : clamp(number, 0, 1)
}

export const toCount = (value: unknown): number => Math.max(0, Math.floor(toNumber(Number(value)) ?? 0))

export const toBoolean = (value: unknown): boolean | undefined =>
  typeof value === 'boolean' ? value : undefined

/** Returns the first option for missing values, and for those that this version doesn't know. */
export const toOption = <T extends string>(value: unknown, options: readonly [T, ...T[]]): T =>
  options.find((option) => option === value) ?? options[0]

export const toRecords = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : []
