// Schemas for options. Callers omit an option in three ways: by leaving it out, as null, or as an empty text.
import { z } from 'zod'

const isOmitted = (value: unknown) => value === null || (typeof value === 'string' && !value.trim())

export const optional = <T extends z.ZodType>(schema: T) =>
  z.preprocess((value) => (isOmitted(value) ? undefined : value), schema.optional())

export const optionalText = optional(z.string().trim())

/** Some callers send a number as its decimal text. */
export const optionalNumber = optional(z.coerce.number())

/** For callbacks of the caller, such as `onProgress`. */
export const optionalCallback = <Report>() =>
  optional(z.custom<(report: Report) => void>((value) => typeof value === 'function'))

/** Returns a code without its region, such as "zh" for "zh-CN", and undefined for "auto". */
export const optionalLanguage = optionalText.transform((code) =>
  code === 'auto' ? undefined : code?.toLowerCase().split(/[-_]/)[0],
)
