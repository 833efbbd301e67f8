// The last choice of source and languages, which both panels and the quick-translate window keep in the settings.
import { isRecord, textOf } from '../../../base/values'
import type { SettingsRecord } from '../../common/types'

export function readLastChoice({ translateCached, agentTranslateCached }: SettingsRecord) {
  return { cached: textsOf(translateCached), agentCached: textsOf(agentTranslateCached) }
}

const textsOf = (value: unknown): Partial<Record<string, string>> =>
  Object.fromEntries(Object.entries(isRecord(value) ? value : {}).map(([key, field]) => [key, textOf(field)]))
