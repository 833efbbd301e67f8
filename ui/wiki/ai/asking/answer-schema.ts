// Builds schemas for a model's answers. The same schema is sent to the model as JSON schema and parses its answer.
// Parsing never fails: a number written as text is converted, missing fields are empty, and entries that are no records
// are left out.
import { z } from 'zod/mini'
import { extractObjectFromText } from '../../../../base/extract-json'
import { isRecord } from '../../../../base/values'
import { toBoolean, toNumber, toRecords, toText, uniqueStrings } from '../../record'

/** Converts the value with `convert` before the schema reads it. */
export const preprocess = <Schema extends z.ZodMiniType>(
  convert: (value: unknown) => unknown,
  schema: Schema,
) => z.pipe(z.transform(convert), schema)

export const text = preprocess(toText, z.string())
export const texts = preprocess(uniqueStrings, z.array(z.string()))
export const number = preprocess(readNumber, z.optional(z.number()))
export const numbers = preprocess(
  (value) => (Array.isArray(value) ? value.map(readNumber).filter((one) => one !== undefined) : []),
  z.array(z.number()),
)
export const flag = preprocess(toBoolean, z.optional(z.boolean()))

/** Accepts one of the options; any other value counts as missing. */
export const oneOf = <Option extends string>(options: readonly Option[]) =>
  preprocess(
    (value) => options.find((option) => option === toText(value)),
    z.optional(z.enum(options as [Option, ...Option[]])),
  )

export const records = <Shape extends z.core.$ZodShape>(shape: Shape) =>
  preprocess(toRecords, z.array(z.object(shape)))

export function readNumber(value: unknown): number | undefined {
  const isWritten = typeof value === 'string' && value.trim() !== ''
  return toNumber(isWritten ? Number(value) : value)
}

/** Returns closed objects with all properties required, as services demand. */
export function toJsonSchema(schema: z.ZodMiniType): Record<string, unknown> {
  const { $schema: _, ...jsonSchema } = z.toJSONSchema(schema, {
    override: ({ jsonSchema: part }) => {
      if (part.properties) part.required = Object.keys(part.properties)
    },
  })
  return jsonSchema
}

/** Parses an answer as an object, even when other words surround it. Truncated JSON is not repaired. */
export const normalizeStructuredOutput = (answer: unknown): Record<string, unknown> | undefined =>
  isRecord(answer) ? answer : extractObjectFromText(typeof answer === 'string' ? answer : '')
