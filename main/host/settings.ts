// The one settings record, kept in memory and mirrored to its file after each change.
import type { SettingsRecord } from '../../bridge/records'
import { settingsPath } from './paths'
import { writeJson } from './store/json-file'

const defaultSettings: SettingsRecord = {
  themeSource: 'system',
  qaRetrieval: { enabled: false, embedding: {}, rerank: { enabled: true, topN: 6 } },
  agentSkill: { userRoot: '', useCodexLibrary: false },
  proxy: { type: 'system' },
}

let record: SettingsRecord = structuredClone(defaultSettings)

export function readSetting(): SettingsRecord
export function readSetting<Key extends string>(key: Key): SettingsRecord[Key]
export function readSetting(key?: string) {
  return key === undefined ? record : record[key]
}

/** Answers the whole record once the change is on disk. */
export async function storeSetting(key: string, value: unknown): Promise<SettingsRecord> {
  record = { ...record, [key]: value }
  await writeJson(settingsPath(), record, 2)
  return record
}
