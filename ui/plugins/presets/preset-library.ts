// The stored form of the presets: they are in groups, which the user never sees.
import { textOf } from '../../../base/values'
import type { AgentPreset, AgentPresetCategory } from '../../../bridge/ai'

export type PresetLibrary = readonly AgentPresetCategory[]

/** Repairs missing and invalid fields, since the stored list may come from a sync or have been edited by hand. */
export function toLibrary(stored: unknown): PresetLibrary {
  return listOf<AgentPresetCategory>(stored).map((group) => ({
    ...group,
    agents: listOf<AgentPreset>(group.agents).map((preset) => ({
      ...preset,
      name: textOf(preset.name),
      description: textOf(preset.description),
      capabilities: cleanTags(listOf(preset.capabilities)),
    })),
  }))
}

/** Returns the preset in the language of the interface. Only curated presets have translations. */
export const inLanguage = ({ translations, ...preset }: AgentPreset, language: string): AgentPreset => ({
  ...preset,
  ...translations?.[language],
})

/** Replaces the preset with the same id. A new one is added to the end of its group, or of the first one. */
export function withPreset(library: PresetLibrary, preset: AgentPreset): PresetLibrary {
  const isKnown = library.some(({ agents }) => agents.some(({ id }) => id === preset.id))
  if (isKnown)
    return library.map((group) => ({
      ...group,
      agents: group.agents.map((one) => (one.id === preset.id ? preset : one)),
    }))
  const home = library.find(({ id }) => id === preset.category) ?? library[0]
  if (!home) return [{ id: preset.category, agents: [preset] }]
  return library.map((group) => (group === home ? { ...group, agents: [...group.agents, preset] } : group))
}

export const withoutPreset = (library: PresetLibrary, { id }: AgentPreset): PresetLibrary =>
  library.map((group) => ({ ...group, agents: group.agents.filter((preset) => preset.id !== id) }))

export const cleanTags = (tags: unknown[]): string[] => [
  ...new Set(tags.map((tag) => textOf(tag)).filter(Boolean)),
]

const listOf = <T>(value: unknown): T[] => (Array.isArray(value) ? value.filter((item) => item != null) : [])
