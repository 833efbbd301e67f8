// Prompt presets are stored in groups. They are merged one by one, so that presets made on two devices all stay.
import { isRecord, listOf } from '../../../../base/values'
import type { OpenRecord } from '../../../../bridge/records'

/** Each preset carries its group. Undefined for anything but a list. */
export function flattenPresets(groups: unknown): OpenRecord[] | undefined {
  if (!Array.isArray(groups)) return undefined
  return groups.filter(isRecord).flatMap(({ agents, ...group }) =>
    listOf(agents)
      .filter(isRecord)
      .map((preset) => ({ ...preset, group })),
  )
}

/** The local groups stay, also when they are empty. */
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
