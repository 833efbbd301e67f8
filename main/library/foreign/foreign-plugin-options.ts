// Decides which options of plugins a backup may change on this computer. It may come from a stranger.
import { isEqual, mapValues, omit, pickBy, words } from 'es-toolkit'
import { isRecord } from '../../../base/values'
import type { OpenRecord } from '../../../bridge/records'
import { findSecrets, isDefaultService, serviceIdOfPlugin } from '../../host'

/** Plugins send texts to the AI services that these options name. */
const SERVICE_OPTIONS = ['provider', 'serviceId', 'serviceModels']

/**
 * Returns the options of all plugins after a restore, by plugin id. Options that name programs, files or servers stay as
 * they are here, since a plugin starts, reads or asks what they name. The user's own keys stay too, and when AI services
 * are in use here, so does the choice among them.
 */
export function restoredPluginOptions(
  backup: OpenRecord,
  present: OpenRecord,
  hasServices: boolean,
): OpenRecord {
  const options = new Map<string, unknown>()
  for (const [id, given] of Object.entries(backup)) {
    // This key would set up an AI service, which could then answer before those in use.
    const serviceKey = isDefaultService(serviceIdOfPlugin(id)) ? ['apiKey'] : []
    const left = hasServices && isRecord(given) ? omit(given, [...SERVICE_OPTIONS, ...serviceKey]) : given
    options.set(id, withoutPlaces(left))
  }
  const staysHere = (value: unknown, name: string) =>
    isLocal({ [name]: value }) || (hasServices && SERVICE_OPTIONS.includes(name))
  for (const [id, own] of Object.entries(present)) {
    const kept = isRecord(own) ? pickBy(own, staysHere) : {}
    if (Object.keys(kept).length) options.set(id, { ...(options.get(id) as OpenRecord | undefined), ...kept })
  }
  return Object.fromEntries(options)
}

const isLocal = (option: OpenRecord): boolean =>
  findSecrets(option).length > 0 || !isEqual(withoutPlaces(option), option)

/** Removes the fields that name a place or a program, at any depth. */
function withoutPlaces(value: unknown): unknown {
  if (Array.isArray(value)) return value.filter((item) => !isPlace(item)).map(withoutPlaces)
  if (!isRecord(value)) return value
  const harmless = pickBy(
    value,
    (item, name) => isPrompt(item, name) || !(isPlace(item) || (namesPlace(name) && isNaming(item))),
  )
  return mapValues(harmless, withoutPlaces)
}

/** A prompt may begin like a path, as in "/no_think Translate formally". */
const isPrompt = (value: unknown, name: string) => typeof value === 'string' && /prompt$/i.test(name)

/** An address or an absolute path. */
const isPlace = (value: unknown): boolean =>
  typeof value === 'string' && /^\s*(?:[a-z][a-z\d+.-]*:\/\/|[a-z]:[\\/]|[\\/~])/i.test(value)

/** Options are named like "programPath", "modelBaseUrl" and "httpAgent". */
const PLACE_WORDS = new Set([
  ...['address', 'domain', 'endpoint', 'host', 'hostname', 'href', 'link', 'origin', 'server', 'uri', 'url'],
  ...['agent', 'base', 'gateway', 'mirror', 'proxy'],
  ...['dir', 'directory', 'file', 'folder', 'path'],
  ...[
    'args',
    'arguments',
    'bin',
    'binary',
    'cmd',
    'command',
    'env',
    'environment',
    'executable',
    'program',
    'script',
  ],
])

const namesPlace = (name: string): boolean => {
  const last = words(name).at(-1)?.toLowerCase() ?? ''
  return PLACE_WORDS.has(last) || PLACE_WORDS.has(last.replace(/s$/, ''))
}

/** Switches and numbers name nothing. */
const isNaming = (value: unknown): boolean => typeof value === 'string' || typeof value === 'object'
