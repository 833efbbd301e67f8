// Which settings a sync or a backup may change on this computer. Either may be a stranger's.
import { z } from 'zod'
import { isRecord } from '../../../base/values'
import type { SettingsRecord } from '../../../bridge/records'
import { type SettingTravel, settingTravel } from '../../../bridge/settings'

const model = { serviceId: z.string().optional(), modelId: z.string().optional() }
/** The settings that the host or the window would trip over in another shape. One that does not fit is left out. */
const settingSchemas: { [Key in keyof SettingsRecord]?: z.ZodType } = {
  themeSource: z.enum(['light', 'dark', 'system']),
  language: z.string(),
  tray: z.object({ enabled: z.boolean() }),
  qaRetrieval: z.object({
    enabled: z.boolean(),
    embedding: z.object(model),
    rerank: z.object({ ...model, enabled: z.boolean(), topN: z.number() }),
  }),
}

/** Those of `settings` that travel in one of these ways. Keys that this version doesn't know are left out. */
export function travellingSettings(settings: unknown, ...ways: SettingTravel[]): SettingsRecord {
  if (!isRecord(settings)) return {}
  const keys = Object.keys(settingTravel) as (keyof SettingsRecord)[]
  const fits = (key: keyof SettingsRecord) =>
    Object.hasOwn(settings, key) &&
    ways.includes(settingTravel[key]) &&
    settingSchemas[key]?.safeParse(settings[key]).success !== false
  return Object.fromEntries(keys.filter(fits).map((key) => [key, settings[key]]))
}
