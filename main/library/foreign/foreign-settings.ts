// Which settings a sync or a backup may change on this computer. Either may be a stranger's.
import { isEqual, omit, pick } from 'es-toolkit'
import { z } from 'zod'
import { isRecord, listOf, textOf } from '../../../base/values'
import type { OpenRecord, SettingsRecord } from '../../../bridge/records'
import { localPluginOptions, type SettingTravel, settingTravel } from '../../../bridge/settings'
import { defaultSettings, revealKey } from '../../host'

type SettingKey = keyof SettingsRecord

const model = { serviceId: z.string().optional(), modelId: z.string().optional() }
/** The settings that the host or the window would trip over in another shape. One that does not fit is left out. */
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

/** Keys that this version doesn't know are left out. */
export const syncedSettings = (settings: object): SettingsRecord =>
  travelling(settings, 'syncAndBackup', 'syncAndNewComputer')

/** The settings after a restore: those of the backup where they may replace the present ones. */
export function restoredSettings(backup: SettingsRecord, present: SettingsRecord): SettingsRecord {
  const isNew = (key: string) => {
    const value = present[key as SettingKey]
    return value === undefined || isEqual(value, []) || isEqual(value, defaultSettings[key as SettingKey])
  }
  const added = travelling(backup, 'syncAndNewComputer', 'newComputer')
  return {
    ...omit(present, keysOf('syncAndBackup')),
    ...pick(added, (Object.keys(added) as SettingKey[]).filter(isNew)),
    ...travelling(backup, 'syncAndBackup'),
  }
}

const keysOf = (...ways: SettingTravel[]) =>
  (Object.keys(settingTravel) as SettingKey[]).filter((key) => ways.includes(settingTravel[key]))

function travelling(settings: object, ...ways: SettingTravel[]): SettingsRecord {
  const given = settings as OpenRecord
  const fits = (key: SettingKey) =>
    Object.hasOwn(given, key) && settingSchemas[key]?.safeParse(given[key]).success !== false
  return Object.fromEntries(
    keysOf(...ways)
      .filter(fits)
      .map((key) => [key, given[key]]),
  )
}

/** The options of all plugins after a restore, by plugin id. */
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

/** A file of AI services, as far as it matters where they connect. */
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
 * The AI services after a restore. One that the user has set up here stays as it is when the backup's would send his
 * questions to another address.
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
  // The last of two records with one id counts, and ids are tidied when they are read.
  const others = theirs.filter(({ id }) => kept.every((one) => one.id !== id))
  return { ...backup, services: [...others, ...kept] }
}
