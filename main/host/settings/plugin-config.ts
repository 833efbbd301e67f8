// Stores the options of the AI plugins. They contain credentials, so no part of them may be logged.
import { statSync } from 'node:fs'
import type { OpenRecord } from '../../../bridge/records'
import { resolveUserDataPath } from '../paths'
import { settled } from '../store/json-file'
import { readEncryptedJson, writeEncryptedJson } from './encrypted-json'

const configPath = () => resolveUserDataPath('integration/config.json')

/** The file's content when it was last read, with the stamp of that version. */
let cached: { stamp: string; content: unknown } | undefined

/**
 * Returns the options of all plugins by plugin id, or those of one. Never rejects: an unreadable file counts as empty.
 */
export async function readEncryptedPluginConfig(): Promise<OpenRecord>
export async function readEncryptedPluginConfig(pluginId: string): Promise<OpenRecord | undefined>
export async function readEncryptedPluginConfig(pluginId?: string) {
  try {
    const stored = await readConfig()
    if (stored === undefined) return {}
    const config = (stored || {}) as Record<string, OpenRecord>
    return pluginId === undefined ? config : config[pluginId]
  } catch (error) {
    // Only the name is logged, because a parser's message quotes the text around the error.
    console.error('getPluginConfig error:', error instanceof Error ? error.name : 'unknown')
    return {}
  }
}

/** Replaces the options of all plugins. */
export const writeEncryptedPluginConfig = (config: OpenRecord): Promise<void> =>
  writeEncryptedJson(configPath(), config)

/** Every plugin call reads the options, so the file is decrypted again only when it has changed. */
async function readConfig(): Promise<unknown> {
  const path = configPath()
  await settled(path)
  const facts = statSync(path, { bigint: true, throwIfNoEntry: false })
  if (!facts) return undefined
  const stamp = `${path} ${facts.ino} ${facts.mtimeNs} ${facts.size}`
  if (cached?.stamp !== stamp) cached = { stamp, content: await readEncryptedJson(path) }
  return structuredClone(cached.content)
}
