// The options of the AI plugins, credentials among them. No part of them is ever logged.
import { join } from 'node:path'
import type { OpenRecord } from '../../../bridge/records'
import { getAppPaths } from '../paths'
import { readEncryptedJson, writeEncryptedJson } from './encrypted-json'

const configPath = () => join(getAppPaths().aiPlugin.path, 'config.json')

/** The options of all plugins by plugin id, or those of one. Never fails: without a readable file there are none. */
export async function readEncryptedPluginConfig(): Promise<OpenRecord>
export async function readEncryptedPluginConfig(pluginId: string): Promise<OpenRecord | undefined>
export async function readEncryptedPluginConfig(pluginId?: string) {
  try {
    const stored = await readEncryptedJson(configPath())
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
