// Reads the file in which a plugin declares operations for the agent. Authors spell its members in several ways.
import { resolve } from 'node:path'
import { isRecord, textOf } from '../../../../base/values'
import type { OpenRecord } from '../../../../bridge/records'
import { readJsonFile } from '../documents/text/json-text'
import { findInstalledPlugin } from './installed'

/**
 * Looks up an installed plugin, tries its candidate JSON files in order and turns the first usable
 * one into a profile. Members are searched at the root of the file and in a nested capability
 * object, and entries that can't be called are dropped. No profile is kept here, so a later call
 * goes through the files again.
 */
const DEFAULT_FILE_NAMES = ['agent.capability.json', 'agent-capability.json', 'capability.json']

export interface CapabilityOperation {
  id: string
  funcName: string
  description?: string
  /** If set, the call gets the proxy agent. */
  needAgent?: boolean
  defaultOptions?: OpenRecord
  inputSchema?: OpenRecord
  /**
   * The entry as the plugin wrote it, with the members that the fields above don't cover.
   */
  raw: OpenRecord
}

export interface PluginCapabilityProfile {
  pluginId: string
  version?: string
  sourcePath: string
  skill: { name?: string; description?: string }
  operations: CapabilityOperation[]
  workflows?: OpenRecord[]
  raw: OpenRecord
}

/** Returns the profile from the first file that declares a valid operation. */
export async function readPluginCapabilityProfile(
  pluginId: string,
): Promise<PluginCapabilityProfile | undefined> {
  const plugin = await findInstalledPlugin(pluginId)
  if (!plugin) return undefined
  const named = [plugin.agentCapabilityFile, plugin.capabilityFile, plugin.skillCapabilityFile].map(textOf)
  // Files named by the plugin come before the default names, and the Set drops a repeated name
  // without changing the order. If only `capabilityFile` is set, to `capability.json`, that file
  // is tried first and not again at the end.
  for (const name of new Set([...named.filter(Boolean), ...DEFAULT_FILE_NAMES])) {
    const sourcePath = resolve(plugin.pluginDir, name)
    const raw = await readJsonFile(sourcePath).catch(() => undefined) // A missing or damaged file is skipped.
    const profile = isRecord(raw) && toProfile(plugin.pluginId, sourcePath, raw)
    if (profile && profile.operations.length > 0) return profile
  }
}

function toProfile(pluginId: string, sourcePath: string, raw: OpenRecord): PluginCapabilityProfile {
  // The root comes first, so its members win over the nested ones. Without a nested object both
  // levels are the root, which changes nothing, because each lookup stops at its first match.
  const levels = [raw, [raw.capabilities, raw.capability].find(isRecord) ?? raw]
  // Only the first array counts, and lists aren't merged. The three members of the root are tried
  // before those of the nested object.
  const entries = levels
    .flatMap(({ operations, tools, functions }) => [operations, tools, functions])
    .find(isList)
  const skill = levels.map((level) => level.skill).find(isRecord)
  return {
    pluginId,
    version: firstText(...levels.map((level) => level.version)),
    sourcePath,
    skill: { name: firstText(skill?.name), description: firstText(skill?.description) },
    operations: (entries ?? []).filter(isRecord).flatMap((entry) => toOperation(entry) ?? []),
    workflows: levels
      .map((level) => level.workflows)
      .find(isList)
      ?.filter(isRecord),
    raw,
  }
}

function toOperation(raw: OpenRecord): CapabilityOperation | undefined {
  // An entry with only `method: 'convert'` gets `convert` as its id and its function. One with
  // only a `name` has an id but nothing to call, so it is dropped.
  const id = firstText(raw.id, raw.operationId, raw.name, raw.funcName, raw.method, raw.function)
  const funcName = firstText(raw.funcName, raw.method, raw.function, raw.call)
  if (!id || !funcName) return undefined
  return {
    id,
    funcName,
    description: firstText(raw.description),
    needAgent: typeof raw.needAgent === 'boolean' ? raw.needAgent : undefined,
    defaultOptions: [raw.defaultOptions, raw.options].find(isRecord),
    inputSchema: [raw.inputSchema, raw.schema].find(isRecord),
    raw,
  }
}

const isList = (value: unknown): value is unknown[] => Array.isArray(value)

/**
 * Skips values without text, so an empty member doesn't hide a later spelling.
 */
const firstText = (...values: unknown[]): string | undefined => values.map(textOf).find(Boolean)
