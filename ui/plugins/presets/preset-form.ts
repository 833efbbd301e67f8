/*
 * Converts between a stored preset and the text fields of its editor. `toForm` fills the fields,
 * `findProblem` checks them, and `toPreset` builds the preset from checked input.
 */
import { type AgentPreset, OWN_PRESET_AUTHOR } from '../../../bridge/ai'
import type { TextPair } from '../../common/texts'
import { cleanTags, type PresetLibrary } from './preset-library'

export interface PresetForm {
  icon: string
  name: string
  description: string
  /** Separated by commas. */
  tags: string
}

/**
 * The tags become one text, which `toPreset` splits again. `||` also replaces an empty icon.
 */
export const toForm = (preset?: AgentPreset): PresetForm => ({
  icon: preset?.icon || emojiIcons[0],
  name: preset?.name ?? '',
  description: preset?.description ?? '',
  tags: preset?.capabilities.join(',') ?? '',
})

export interface FormProblem {
  field: 'name' | 'description'
  text: TextPair
}

/**
 * Reports one problem at a time, the name first. Spaces alone count as empty, since `toPreset`
 * trims them away.
 */
export function findProblem({ name, description }: PresetForm): FormProblem | undefined {
  if (!name.trim()) return { field: 'name', text: ['sivu1137', '请输入提示词名称'] }
  if (!description.trim()) return { field: 'description', text: ['sivu1138', '请输入提示词描述'] }
  return undefined
}

/** Makes a preset from the form. An edited preset belongs to the user, even if it was a curated one. */
export function toPreset(
  form: PresetForm,
  edited: AgentPreset | undefined,
  library: PresetLibrary,
): AgentPreset {
  // One moment serves for the id and both dates of a new preset.
  const now = new Date()
  return {
    id: edited?.id ?? String(now.getTime()),
    name: form.name.trim(),
    category: edited?.category ?? library[0]?.id ?? 'own',
    description: form.description.trim(),
    capabilities: cleanTags(form.tags.split(/[,，、]/)), // Chinese and Japanese have their own commas.
    author: OWN_PRESET_AUTHOR,
    createdAt: edited?.createdAt ?? now.toISOString(),
    updatedAt: now.toISOString(),
    icon: form.icon,
  }
}

/**
 * The first emoji is the default icon. Each one is also a React key in the chooser, so none may
 * occur twice.
 */
export const emojiIcons = [
  ...['🤖', '🎯', '💡', '⚡', '🚀', '🎨', '📝', '💬', '🔍', '📊'],
  ...['🎵', '📚', '🌟', '🔧', '💰', '🏠', '🍕', '🎮', '🏃', '✈️'],
  ...['🌍', '📱', '💻', '🎬', '📷', '🎤', '🏆', '❤️', '🎁', '🔥'],
  ...['⭐', '🌈', '🦄', '🐱', '🐶', '🐼', '🦊', '🐯', '🦁', '🐸'],
] as const
