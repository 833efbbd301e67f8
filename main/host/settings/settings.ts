// Keeps the settings record in memory, and saves it to its file after each change.

import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { Emitter } from '../../../base/emitter'
import { isRecord } from '../../../base/values'
import type { SettingsRecord } from '../../../bridge/records'
import { appLogger } from '../diagnostics/logger'
import { resolveUserDataPath, settingsPath } from '../paths'
import { writeJson } from '../store/json-file'
import { hasPlainPassword, protectPasswords, revealPasswords } from './stored-passwords'

export const defaultSettings: SettingsRecord = {
  themeSource: 'system',
  qaRetrieval: { enabled: false, embedding: {}, rerank: { enabled: true, topN: 6 } },
  agentSkill: { userRoot: '', useCodexLibrary: false },
  proxy: { type: 'system' },
}

let record = defaultSettings

export function readSetting(): SettingsRecord
export function readSetting<Key extends keyof SettingsRecord>(key: Key): SettingsRecord[Key]
export function readSetting(key?: keyof SettingsRecord) {
  return key === undefined ? record : record[key]
}

/** Returns the whole record once the change is on disk. */
export const storeSetting = (key: keyof SettingsRecord, value: unknown): Promise<SettingsRecord> =>
  storeSettings({ [key]: value })

/** Stores several keys in one change. */
export const storeSettings = (changes: SettingsRecord): Promise<SettingsRecord> =>
  replaceSettings({ ...record, ...changes })

export async function replaceSettings(settings: SettingsRecord): Promise<SettingsRecord> {
  record = settings
  events.emit('change', record)
  await writeRecord()
  return record
}

const writeRecord = () => writeJson(settingsPath(), protectPasswords(record), 2)

const events = new Emitter<{ change: SettingsRecord }>()

/** Returns a function that removes the listener. */
export const onSettingsChange = (listener: (settings: SettingsRecord) => void) =>
  events.on('change', listener)

/**
 * Reads the record at the start. It is synchronous, because a change that came before the end of an asynchronous read
 * would replace the user's file by the defaults.
 */
export function loadSettings() {
  record = defaultSettings
  try {
    const stored = readRecord(settingsPath())
    const found = stored ?? readRecord(legacyPath())
    if (found) record = revealPasswords(found)
    console.log('Setting init', record.themeSource)
    if (found && !stored) moveLegacyFile()
    if (found && hasPlainPassword(found))
      writeRecord().catch((error) => appLogger.error('Failed to protect the stored passwords:', error))
  } catch (error) {
    console.error('Failed to load the settings:', error)
  }
}

/** Returns undefined for a damaged text. A parser's error isn't passed on, because its message can quote passwords. */
export function parseSettings(text: string): SettingsRecord | undefined {
  try {
    const content: unknown = JSON.parse(text)
    return isRecord(content) ? revealPasswords(withKnownTheme(content)) : undefined
  } catch {
    return undefined
  }
}

/** On the very first start, adds the system's preference to the defaults. It is saved with the first change. */
export function presetDarkColors(shouldUseDarkColors: boolean) {
  if (record === defaultSettings) record = { ...defaultSettings, shouldUseDarkColors }
}

/** Returns undefined when the file is missing or damaged. A damaged file gets another name. */
function readRecord(path: string): SettingsRecord | undefined {
  if (!existsSync(path)) return undefined
  try {
    const content: unknown = JSON.parse(readFileSync(path, 'utf8'))
    if (isRecord(content)) return withKnownTheme(content)
    appLogger.error(`${path} holds no settings; it is kept under another name`)
  } catch (error) {
    // A parser's message quotes the text, and the text may hold passwords.
    const reason = error instanceof SyntaxError ? error.name : error
    appLogger.error(`${path} cannot be read; it is kept under another name:`, reason)
  }
  renameSync(path, `${path}.damaged-${Date.now()}`)
  return undefined
}

/** Removes an unknown theme, with which the window couldn't open. */
function withKnownTheme(settings: SettingsRecord): SettingsRecord {
  const { themeSource, ...others } = settings
  if (themeSource === undefined || ['light', 'dark', 'system'].includes(themeSource)) return settings
  console.error('The settings name an unknown theme:', themeSource)
  return others
}

/** Where earlier versions kept the same record. */
const legacyPath = () => resolveUserDataPath('conf/setting.conf')

function moveLegacyFile() {
  const copy = `${settingsPath()}.copy`
  mkdirSync(dirname(copy), { recursive: true, mode: 0o777 })
  copyFileSync(legacyPath(), copy)
  renameSync(copy, settingsPath())
  rmSync(dirname(legacyPath()), { recursive: true })
}
