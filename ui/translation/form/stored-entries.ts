// Groups the keys of a document's stored translations by the translation to which they belong.
import {
  isTranslatedFile,
  parseTranslateKey,
  type TranslatedFileEntry,
  type TranslateKey,
} from '../../library'
import type { TranslateDeletion } from '../params'

export interface StoredTranslation extends Omit<TranslateKey, 'unit'> {
  keys: string[]
  /** Set only for a translated file. */
  path?: TranslatedFileEntry['path']
}

/** `providerIds` and `unitIds` are those that `parseTranslateKey` takes. */
export function listStoredTranslations(
  contents: ReadonlyMap<string, unknown> | undefined,
  providerIds?: readonly string[],
  unitIds?: readonly string[],
): StoredTranslation[] {
  const entries = new Map<string, StoredTranslation>()
  const units = new Set(unitIds)
  for (const [key, value] of contents ?? []) {
    const { unit, ...parts } = parseTranslateKey(key, value, providerIds, units)
    const path = isTranslatedFile(value) ? value.path : undefined
    const entry = entries.get(parts.translateId) ?? { ...parts, path, keys: [] }
    entry.keys.push(key)
    entries.set(parts.translateId, entry)
  }
  return [...entries.values()]
}

export function deletionOf<Value>(
  { translateId, keys }: StoredTranslation,
  contents: ReadonlyMap<string, Value> | undefined,
  fileId: string | undefined,
): TranslateDeletion<Map<string, Value>> {
  const translateContents = new Map(contents)
  for (const key of keys) translateContents.delete(key)
  return { translateContents, translateId, fileId, deletedKeys: keys }
}
