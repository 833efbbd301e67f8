// Describes the fields of stored records on which the window relies. Other versions, packages and servers write these
// lists too, so fields that are not named here stay as they are.
import { z } from 'zod'
import { isColor } from '../../../base/css-color'

export interface RecordSchema {
  /** Accepts a record that can be used as it is. Most records pass this check, which copies nothing. */
  sound: z.ZodType
  /** Replaces the fields that can't be used, and rejects a record that can't be repaired. */
  repaired: z.ZodType
}

/** Each schema is built twice, from parts that either reject a wrong field or replace it. */
interface Parts {
  record(shape: z.ZodRawShape): z.ZodType
  /** A field that every record has. */
  required(schema: z.ZodType, fallback: unknown): z.ZodType
  optional(schema: z.ZodType): z.ZodType
  list(item: z.ZodType): z.ZodType
}

const strict: Parts = {
  record: (shape) => z.object(shape),
  required: (schema) => schema,
  optional: (schema) => schema.optional(),
  list: (item) => z.array(item),
}

const lenient: Parts = {
  record: (shape) => z.looseObject(shape),
  required: (schema, fallback) => schema.catch(fallback),
  optional: (schema) => schema.optional().catch(undefined),
  list: (item) =>
    z.array(item.optional().catch(undefined)).transform((items) => items.filter((one) => one !== undefined)),
}

const text = z.string()
const number = z.number()
const flag = z.boolean()
const color = text.refine(isColor)
const id = z.union([text.min(1), number])
const time = z.union([text, number])

function buildSchemas({ record, required, optional, list }: Parts) {
  const optionals = (schema: z.ZodType, ...names: string[]) =>
    Object.fromEntries(names.map((name) => [name, optional(schema)]))

  const document = record({
    fileId: id,
    name: required(text, ''),
    path: required(text, ''),
    classify: required(text, 'unknown'),
    ...optionals(text, 'ext', 'workspaceId', 'folderId', 'coverUrl', 'link'),
    ...optionals(text, 'title', 'author', 'subject', 'creator', 'producer'),
    ...optionals(time, 'cTime', 'bTime', 'mTime', 'readTime', 'favorateTime'),
    ...optionals(number, 'size', 'pagesCount'),
    byteSize: optional(z.union([text, number])),
    isFavorate: optional(flag),
    tags: optional(list(text)),
    stat: optional(record({})),
    videoInfo: optional(record({ duration: optional(number), ...optionals(text, 'format', 'codec') })),
  })

  const folder = record({
    folderId: text.min(1),
    name: required(text, ''),
    pid: required(text, ''),
    level: required(number, 0),
    ...optionals(text, 'workspaceId', 'worspacePath', 'icon', 'description'),
    ...optionals(time, 'cTime', 'favorateTime'),
    isFavorate: optional(flag),
  })

  const trashed = {
    id,
    name: required(text, ''),
    cTime: optional(time),
    tags: optional(list(text)),
    ...optionals(text, 'workspaceId', 'icon'),
  }
  const trashEntry = z.union([
    record({
      ...trashed,
      classify: z.literal('folders'),
      originalData: folder,
      folders: optional(list(folder)),
      files: optional(list(document)),
    }),
    record({ ...trashed, classify: required(text, 'unknown'), originalData: document }),
  ])

  const textNode: z.ZodType = record({
    ...optionals(text, 'type', 'text'),
    content: optional(list(z.lazy(() => textNode))),
  })
  const note = record({
    noteId: text.min(1),
    content: optional(z.union([textNode, text])),
    title: required(text, ''),
    createTime: required(time, 0),
    updateTime: optional(time),
    quotes: optional(list(record({}))),
    ...optionals(text, 'workspaceId', 'linkedFileId', 'linkedFileName'),
  })

  const tag = record({
    text,
    uuid: optional(text),
    color: optional(color),
    cTime: optional(time),
  })

  const conversation = record({
    chatId: text.min(1),
    ...optionals(text, 'name', 'fileId'),
    chatMessages: optional(list(record({}))),
    contexts: optional(list(record(optionals(text, 'name', 'fileName', 'path')))),
  })

  // The position is not checked: the reader lists annotations whose position it can't use, and keeps them.
  const pdfAnnotation = record({
    id: text.min(1),
    type: text,
    tags: required(list(text), []),
    // Annotations of other programs have a number here.
    sortIndex: required(z.union([text, number]), ''),
    color: required(color, ANNOTATION_FALLBACK_COLOR),
    ...optionals(text, 'text', 'comment', 'authorName', 'pageLabel', 'image', 'dateCreated', 'dateModified'),
    comments: optional(list(record({ text, ...optionals(text, 'authorName', 'dateCreated', 'modified') }))),
  })

  return {
    document,
    folder,
    trashEntry,
    note,
    tag,
    conversation,
    pdfAnnotation,
    paper: record(optionals(text, 'arxivId', 'title')),
    pair: z.tuple([id, z.unknown()]),
  }
}

const ANNOTATION_FALLBACK_COLOR = '#ffd400'

const sound = buildSchemas(strict)
const repaired = buildSchemas(lenient)

const schemaOf = (kind: keyof typeof sound): RecordSchema => ({
  sound: sound[kind],
  repaired: repaired[kind],
})

const listSchemas = new Map([
  ['file.json', schemaOf('document')],
  ['folder.json', schemaOf('folder')],
  ['trash.json', schemaOf('trashEntry')],
  ['noteData.json', schemaOf('note')],
  ['tags.json', schemaOf('tag')],
  ['conversations.json', schemaOf('conversation')],
  ['arxivData.json', schemaOf('paper')],
  ['mindMapData.json', schemaOf('pair')],
  ['summaryData.json', schemaOf('pair')],
])

/** Returns the schema of a list in a library's root, by its file name. */
export const listSchema = (name: string): RecordSchema | undefined => listSchemas.get(name)

/**
 * Returns the schema of a list beside a document. Annotations of other documents than PDFs have another form and are
 * not checked.
 */
export function sideFileSchema(documentPath: string, name: string): RecordSchema | undefined {
  if (name === 'conversations.json') return schemaOf('conversation')
  if (name === 'annotations.json' && /\.pdf$/i.test(documentPath)) return schemaOf('pdfAnnotation')
  return undefined
}
