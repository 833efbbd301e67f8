// The options of the AI plugins, credentials among them. No part of them is ever logged.
import { statSync } from 'node:fs'
import type { OpenRecord } from '../../../bridge/records'
import { resolveUserDataPath } from '../paths'
import { settled } from '../store/json-file'
import { readEncryptedJson, writeEncryptedJson } from './encrypted-json'

const configPath = () => resolveUserDataPath('integration/config.json')

/** The file's content as last read, and what tells that state of the file from any other. */
let cached: { stamp: string; content: unknown } | undefined

/** The options of all plugins by plugin id, or those of one. Never fails: without a readable file there are none. */
export async function readEncryptedPluginConfig(): Promise<OpenRecord>
export async function readEncryptedPluginConfig(pluginId: string): Promise<OpenRecord | undefined>
export async function readEncryptedPluginConfig(pluginId?: string) {
  try {
    const stored = await readConfig()
    if (stored === undefined) return {}
    const config = (stored || {}) as Record<string, OpenRecord>
    return pluginId === undefined ? config : config[pluginId]
  } catch (error) {
    // A parser's message quotes the text around the fault.
    console.error('getPluginConfig error:', error instanceof Error ? error.name : 'unknown')
    return {}
  }
}

/** Replaces the options of all plugins. */
export const writeEncryptedPluginConfig = (config: OpenRecord): Promise<void> =>
  writeEncryptedJson(configPath(), config)

/** Every call of a plugin reads the settings, so they are deciphered again only when the file has changed. */
async function readConfig(): Promise<unknown> {
  const path = configPath()
  await settled(path)
  const facts = statSync(path, { bigint: true, throwIfNoEntry: false })
  if (!facts) return undefined
  const stamp = `${path} ${facts.ino} ${facts.mtimeNs} ${facts.size}`
  if (cached?.stamp !== stamp) cached = { stamp, content: await readEncryptedJson(path) }
  return structuredClone(cached.content)
}
