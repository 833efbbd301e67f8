// Decides which settings a sync or a backup may change on this computer. Both may come from a stranger.
import { isEqual, omit, pick } from 'es-toolkit'
import { z } from 'zod'
import { isRecord, listOf, textOf } from '../../../base/values'
import type { OpenRecord, SettingsRecord } from '../../../bridge/records'
import { localPluginOptions, type SettingTravel, settingTravel } from '../../../bridge/settings'
import { defaultSettings, revealKey } from '../../host'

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

/** Returns the settings after a restore, with the backup's values where they may replace the present ones. */
export function restoredSettings(backup: SettingsRecord, present: SettingsRecord): SettingsRecord {
  const isNew = (key: string) => {
    const value = present[key as SettingKey]
    return value === undefined || isEqual(value, []) || isEqual(value, defaultSettings[key as SettingKey])
  }
  const added = pickSettings(backup, 'syncAndNewComputer', 'newComputer')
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

/** Returns the options of all plugins after a restore, by plugin id. */
export function restoredPluginOptions(backup: OpenRecord, present: OpenRecord): OpenRecord {
  const options = new Map(
    Object.entries(backup).map(([id, one]) => [id, isRecord(one) ? omit(one, localPluginOptions) : one]),
  )
  for (const [id, own] of Object.entries(present)) {
    const kept = isRecord(own) ? pick(own, localPluginOptions) : {}
    if (Object.keys(kept).length) options.set(id, { ...(options.get(id) as OpenRecord | undefined), ...kept })
  }
  return Object.fromEntries(options)
}

type Service = OpenRecord & { id: string }

const addressFields = ['sdkBaseURL', 'agentBaseURL', 'imageBaseURL'] as const

export const addressesOf = (service: OpenRecord): string[] =>
  addressFields.map((field) => textOf(service[field])).filter(Boolean)

export const isSetUp = (service: OpenRecord): boolean =>
  Boolean(revealKey(textOf(service.apiKey)) || service.custom)

export const servicesIn = (file: unknown): Service[] =>
  listOf(isRecord(file) ? file.services : undefined).filter(
    (one): one is Service => isRecord(one) && typeof one.id === 'string',
  )

/**
 * Returns the AI services after a restore. A service that the user has set up here is kept if the backup's version
 * would send questions to another address.
 */
export function restoredServices(backup: unknown, present: unknown): unknown {
  if (!isRecord(backup)) return backup
  const theirs = servicesIn(backup)
  const kept = servicesIn(present)
    .filter(isSetUp)
    .map((own) => {
      const other = theirs.findLast(({ id }) => id === own.id)
      return other && isEqual(addressesOf(other), addressesOf(own)) ? other : own
    })
  // Ids are normalised when they are read, and of two services with the same id the last one is used. So the kept
  // services come last.
  const others = theirs.filter(({ id }) => kept.every((one) => one.id !== id))
  return { ...backup, services: [...others, ...kept] }
}
