// The shape of an answer, said once: the model gets it as a JSON schema, and its answer is read by it. Reading never
// fails. A number written as a text is read, what is missing is empty, and an entry that is no record is left out.
import { z } from 'zod'
import { extractObjectFromText } from '../../../../base/extract-json'
import { isRecord } from '../../../../base/values'
import { toBoolean, toNumber, toRecords, toText, uniqueStrings } from '../../record'

export const text = z.preprocess(toText, z.string())
export const texts = z.preprocess(uniqueStrings, z.array(z.string()))
export const number = z.preprocess(readNumber, z.number().optional())
export const numbers = z.preprocess(
  (value) => (Array.isArray(value) ? value.map(readNumber).filter((one) => one !== undefined) : []),
  z.array(z.number()),
)
export const flag = z.preprocess(toBoolean, z.boolean().optional())

/** Another value counts as missing. */
export const oneOf = <Option extends string>(options: readonly Option[]) =>
  z.preprocess(
    (value) => options.find((option) => option === toText(value)),
    z.enum(options as [Option, ...Option[]]).optional(),
  )

export const records = <Shape extends z.ZodRawShape>(shape: Shape) =>
  z.preprocess(toRecords, z.array(z.object(shape)))

export function readNumber(value: unknown): number | undefined {
  const isWritten = typeof value === 'string' && value.trim() !== ''
  return toNumber(isWritten ? Number(value) : value)
}

/** Closed objects with all properties required, as services demand it. */
export function toJsonSchema(schema: z.ZodType): Record<string, unknown> {
  const { $schema: _, ...jsonSchema } = z.toJSONSchema(schema, {
    override: ({ jsonSchema: part }) => {
      if (part.properties) part.required = Object.keys(part.properties)
    },
  })
  return jsonSchema
}

/** Also finds the object in a text with other words around it. One that is cut off is not repaired. */
export const normalizeStructuredOutput = (answer: unknown): Record<string, unknown> | undefined =>
  isRecord(answer) ? answer : extractObjectFromText(typeof answer === 'string' ? answer : '')
