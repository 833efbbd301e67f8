// Decides which settings a sync or a backup may change on this computer. Both may come from a stranger.
import { isEqual, omit, pick } from 'es-toolkit'
import { z } from 'zod'
import type { OpenRecord, SettingsRecord } from '../../../bridge/records'
import { type SettingTravel, settingTravel } from '../../../bridge/settings'
import { defaultSettings } from '../../host'

type SettingKey = keyof SettingsRecord

const model = { serviceId: z.string().optional(), modelId: z.string().optional() }
/** The host or the window would fail if these settings had another form. A value that doesn't fit is left out. */
const settingSchemas: { [Key in SettingKey]?: z.ZodType } = {
  themeSource: z.enum(['light', 'dark', 'system']),
  language: z.string(),
  tray: z.object({ enabled: z.boolean() }),
  webdav: z.array(z.looseObject({ id: z.string(), url: z.string() })),
  qaRetrieval: z.object({
    enabled: z.boolean(),
    embedding: z.object(model),
    rerank: z.object({ ...model, enabled: z.boolean(), topN: z.number() }),
  }),
}

/** Returns the settings that a sync exchanges. Keys that this version doesn't know are left out. */
export const syncedSettings = (settings: object): SettingsRecord =>
  pickSettings(settings, 'syncAndBackup', 'syncAndNewComputer')

/**
 * Returns the settings after a restore, with the backup's values where they may replace the present ones. When AI
 * services are in use here, the backup doesn't choose another one.
 */
export function restoredSettings(
  backup: SettingsRecord,
  present: SettingsRecord,
  hasServices: boolean,
): SettingsRecord {
  const isNew = (key: string) => {
    const value = present[key as SettingKey]
    return value === undefined || isEqual(value, []) || isEqual(value, defaultSettings[key as SettingKey])
  }
  const added = pickSettings(backup, 'newComputer', ...(hasServices ? [] : ['syncAndNewComputer' as const]))
  return {
    ...omit(present, keysOf('syncAndBackup')),
    ...pick(added, (Object.keys(added) as SettingKey[]).filter(isNew)),
    ...pickSettings(backup, 'syncAndBackup'),
  }
}

const keysOf = (...groups: SettingTravel[]) =>
  (Object.keys(settingTravel) as SettingKey[]).filter((key) => groups.includes(settingTravel[key]))

function pickSettings(settings: object, ...groups: SettingTravel[]): SettingsRecord {
  const given = settings as OpenRecord
  const fits = (key: SettingKey) =>
    Object.hasOwn(given, key) && settingSchemas[key]?.safeParse(given[key]).success !== false
  return Object.fromEntries(
    keysOf(...groups)
      .filter(fits)
      .map((key) => [key, given[key]]),
  )
}
