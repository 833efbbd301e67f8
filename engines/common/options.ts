// Schemas for options. Callers leave an option out in three ways: not at all, as null, or as an empty text.
import { z } from 'zod'

const isLeftOut = (value: unknown) => value === null || (typeof value === 'string' && !value.trim())

export const optional = <T extends z.ZodType>(schema: T) =>
  z.preprocess((value) => (isLeftOut(value) ? undefined : value), schema.optional())

export const optionalText = optional(z.string().trim())

/** Some callers send a number as its decimal text. */
export const optionalNumber = optional(z.coerce.number())

/** The caller's `onProgress` and the like. */
export const optionalCallback = <Report>() =>
  optional(z.custom<(report: Report) => void>((value) => typeof value === 'function'))

/** Gives a code without its region, like "zh" for "zh-CN", and undefined for "auto". */
export const optionalLanguage = optionalText.transform((code) =>
  code === 'auto' ? undefined : code?.toLowerCase().split(/[-_]/)[0],
)
