// Prompt presets are stored in groups, but merged one by one, so that presets from two devices are all kept.
import { isRecord, listOf } from '../../../../base/values'
import type { OpenRecord } from '../../../../bridge/records'

/** Returns all presets in one list, each with its group. Returns undefined for anything but a list. */
export function flattenPresets(groups: unknown): OpenRecord[] | undefined {
  if (!Array.isArray(groups)) return undefined
  return groups.filter(isRecord).flatMap(({ agents, ...group }) =>
    listOf(agents)
      .filter(isRecord)
      .map((preset) => ({ ...preset, group })),
  )
}

/** Puts the presets back into their groups. Local groups are kept even when they are empty. */
export function groupPresets(presets: unknown, localGroups: unknown): OpenRecord[] | undefined {
  if (!Array.isArray(presets)) return undefined
  const groups = new Map<unknown, OpenRecord & { agents: OpenRecord[] }>()
  for (const group of listOf(localGroups).filter(isRecord)) groups.set(group.id, { ...group, agents: [] })
  for (const { group, ...preset } of presets.filter(isRecord)) {
    if (!isRecord(group)) continue
    groups.set(group.id, { ...group, agents: [...(groups.get(group.id)?.agents ?? []), preset] })
  }
  return [...groups.values()]
}
