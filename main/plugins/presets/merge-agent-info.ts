import { isNewerVersion } from '../../../base/versions'
import { type AgentPreset, type AgentPresetCategory, OWN_PRESET_AUTHOR } from '../../../bridge/ai'

/** Returns a copy of the user's presets, to which missing or newer curated ones have been added. */
export function mergeAgentInfo(
  curated: AgentPresetCategory[],
  own: unknown,
): { data: AgentPresetCategory[]; changed: boolean } {
  const data: AgentPresetCategory[] = Array.isArray(own) ? structuredClone(own) : []
  let changed = false
  for (const category of structuredClone(curated)) {
    const known = data.find(hasId(category.id))
    if (!known) {
      data.push(category)
      changed = true
      continue
    }
    if (!Array.isArray(known.agents)) {
      known.agents = []
      changed = true
    }
    for (const preset of category.agents) changed = mergePreset(known.agents, preset) || changed
  }
  return { data, changed }
}

/** Returns true when it has changed the list. */
function mergePreset(presets: AgentPreset[], curated: AgentPreset): boolean {
  const at = presets.findIndex(hasId(curated.id))
  const own = presets[at]
  if (!own) presets.push(curated)
  else if (own.author === OWN_PRESET_AUTHOR) return false
  else if (isNewerVersion(curated.version, own.version)) presets[at] = { ...own, ...curated }
  else return false
  return true
}

const hasId = (id: string) => (one: { id?: unknown } | null) => String(one?.id ?? '') === String(id ?? '')
