// One damaged record must not make a whole list unusable. It is repaired or left out, and its original is kept in a
// file beside the list, because the next write of the list drops it.
import { createHash } from 'node:crypto'
import { basename } from 'node:path'
import { Emitter } from '../../../base/emitter'
import { isRecord } from '../../../base/values'
import type { DamagedRecords } from '../../../bridge/records'
import { appLogger, inSlices, pathExists, writeJson } from '../../host'
import type { RecordSchema } from './record-schemas'

/**
 * Returns the records of `content` that can be used; `path` is the list's file. Without a schema, all of them are
 * returned. Throws for content that is no list.
 */
export async function usableRecords<T>(
  path: string,
  content: unknown,
  schema: RecordSchema | undefined,
): Promise<T[]> {
  if (content === null || content === undefined) return []
  if (!Array.isArray(content)) throw new SyntaxError(`A list was expected in ${path}`)
  if (!schema) return content
  const usable: T[] = []
  const damaged: unknown[] = []
  for await (const record of inSlices(content, 1000)) {
    if (schema.sound.safeParse(record).success) {
      usable.push(record)
      continue
    }
    const { success, data } = schema.repaired.safeParse(record)
    if (success) usable.push(data as T)
    if (!success || !isPreserved(record, data)) damaged.push(record)
  }
  if (damaged.length) await keepAside(path, damaged)
  return usable
}

const events = new Emitter<{ keptAside: DamagedRecords }>()

/** Returns a function that removes the listener. */
export const onRecordsKeptAside = (listener: (records: DamagedRecords) => void) =>
  events.on('keptAside', listener)

/** Returns whether the repair has only filled in fields that had no value. */
function isPreserved(original: unknown, repaired: unknown): boolean {
  if (original === null || original === repaired) return true
  if (typeof original !== 'object' || typeof repaired !== 'object' || repaired === null) return false
  return Object.entries(original).every(([key, value]) => isPreserved(value, Reflect.get(repaired, key)))
}

/** The file is named after its content, so that the same records are kept and reported once however often they are read. */
async function keepAside(path: string, records: unknown[]) {
  const hash = createHash('sha256').update(JSON.stringify(records)).digest('hex').slice(0, 12)
  const copy = `${path}.damaged-${hash}`
  if (await pathExists(copy)) return
  await writeJson(copy, records, 2)
  appLogger.warn(`${records.length} damaged records of ${path} were kept aside in ${basename(copy)}`)
  events.emit('keptAside', { copy, count: records.length, names: records.flatMap(nameOf) })
}

const NAMING_FIELDS = ['name', 'title', 'text', 'fileId', 'folderId', 'noteId', 'chatId', 'id']

function nameOf(record: unknown): string[] {
  if (!isRecord(record)) return []
  const name = NAMING_FIELDS.map((field) => record[field]).find((one) => typeof one === 'string' && one)
  return name ? [String(name)] : []
}
