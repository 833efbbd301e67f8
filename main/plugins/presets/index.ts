// Manages the presets, which are system prompts for chats: the user's own, and curated ones that come with the
// application.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AgentPresetCategory } from '../../../bridge/ai'
import {
  getAppPaths,
  type Handlers,
  loadUnlessDamaged,
  resolveResourcePath,
  settled,
  updateJson,
  writeJson,
} from '../../host'
import { mergeAgentInfo } from './merge-agent-info'

export const presetRequests = {
  'plugin.getAgentInfo': readPresets,
  'plugin.setAgentConfig': async (presets) => {
    await writePresets(presets)
    return presets
  },
  'set-agent-info': writePresets,
} satisfies Handlers

const filePath = () => join(getAppPaths().aiPlugin.path, 'agent.json')
const curatedPath = resolveResourcePath('../AIPlugins/agent.json', './resources/AIPlugins/agent.json')

/** Returns the stored presets without adding new curated ones, or null when nothing is stored. */
export async function readStoredPresets(): Promise<AgentPresetCategory[] | null> {
  await settled(filePath())
  return loadUnlessDamaged(filePath(), null)
}

async function writePresets(presets: AgentPresetCategory[]): Promise<void> {
  if (!Array.isArray(presets)) throw new Error('The presets are no list')
  await writeJson(filePath(), presets, 2)
}

async function readPresets(): Promise<AgentPresetCategory[]> {
  const curated = JSON.parse(await readFile(curatedPath, 'utf8')) as AgentPresetCategory[]
  const path = filePath()
  await settled(path)
  const { data, changed } = mergeAgentInfo(curated, await loadUnlessDamaged(path, []))
  if (!changed) return data
  return updateJson<AgentPresetCategory[]>(
    path,
    [],
    (own) => mergeAgentInfo(curated, own).data,
    2,
    loadUnlessDamaged,
  )
}
