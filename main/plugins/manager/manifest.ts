// Parses manifests, adds fields from the catalogue, and checks on which systems a plugin runs.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { omit, pickBy, uniq } from 'es-toolkit'
import { z } from 'zod'
import { isRecord } from '../../../base/values'
import type { PluginManifest } from '../../../bridge/plugins'
import { PluginError, pathExists } from '../../host'
import { builtinPlugins } from '../catalogue'

export const MANIFEST_FILE = 'manifest.json'

const PLATFORMS = ['win32', 'darwin', 'linux']

/**
 * Only the host may set these fields, because they name files that the window loads and show where a plugin comes from.
 */
const HOST_FIELDS = ['localIcon', 'componentPath', 'pluginDir', 'isInstalled', 'isForeign']

/** A field of the wrong type counts as not set, so that the plugin can still be used. */
const lenient = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined)
const text = lenient(z.string())
const flag = lenient(z.boolean())
const words = lenient(z.array(z.unknown()).transform((list) => list.filter((one) => typeof one === 'string')))

const manifestSchema = z.looseObject({
  // The id and the version are strict because they become names of folders.
  pluginId: z.string().regex(/^[A-Za-z0-9][\w-]*$/),
  version: z.string().regex(/^\d[\d.]*$/),
  title: text,
  description: text,
  category: text,
  categoryName: text,
  main: text,
  platforms: words,
  features: words,
  link: text,
  winLink: text,
  macLink: text,
  fileHash: text,
  winFileHash: text,
  macFileHash: text,
  forceUpdate: flag,
  needModel: flag,
  cloneVoice: flag,
  provider: lenient(z.looseObject({ value: z.string(), label: z.string() })),
  voices: lenient(z.array(z.looseObject({ value: z.string() }))),
  configuration: lenient(z.array(z.looseObject({ key: z.string() }))),
  author: text,
})

/** Returns undefined for an invalid manifest. */
export function toManifest(record: unknown): PluginManifest | undefined {
  return isRecord(record) ? manifestSchema.safeParse(omit(record, HOST_FIELDS)).data : undefined
}

export function parseManifest(record: unknown): PluginManifest {
  const manifest = toManifest(record)
  if (!manifest) throw invalidManifest()
  return manifest
}

export const invalidManifest = () => new PluginError('system', 'INVALID_MANIFEST', 'Invalid manifest')

/** `version` comes from the name of the folder or package, and takes precedence over the version in the manifest. */
export function parseManifestText(json: string, version?: string): PluginManifest {
  if (!json.trim()) throw new PluginError('system', 'MANIFEST_NOT_FOUND', 'Manifest not found')
  let record: unknown
  try {
    record = JSON.parse(json.trim()) // Trimming also removes a byte order mark.
  } catch {
    throw invalidManifest()
  }
  return parseManifest(version && isRecord(record) ? { ...record, version } : record)
}

/** Returns the stored manifest of the folder, without fields from the catalogue. */
export async function readManifest(folder: string, version?: string): Promise<PluginManifest> {
  const path = join(folder, MANIFEST_FILE)
  return parseManifestText((await pathExists(path)) ? await readFile(path, 'utf8') : '', version)
}

/** The fields by which a user recognises a plugin. */
const IDENTITY_FIELDS = [
  'title',
  'titleLangs',
  'description',
  'descriptionLangs',
  'icon',
  'author',
  'homepage',
]

/**
 * Fills missing fields from the catalogue entry with the same id. A description that isn't text hides the catalogue's.
 * An imported package may use the id of one of our plugins, and must not look like it.
 */
export function mergeManifestWithBuiltin(manifest: PluginManifest, isForeign = false): PluginManifest {
  const known = builtinPlugins.find(({ pluginId }) => pluginId === manifest.pluginId)
  const entry: Partial<PluginManifest> = isForeign ? omit({ ...known }, IDENTITY_FIELDS) : { ...known }
  const { descriptionLangs: _, ...merged } = { ...entry, ...manifest }
  const own = isRecord(manifest.descriptionLangs) ? manifest.descriptionLangs : {}
  const descriptionLangs = pickBy({ ...entry.descriptionLangs, ...own }, (one) => typeof one === 'string')
  return Object.keys(descriptionLangs).length ? { ...merged, descriptionLangs } : merged
}

const supportedPlatforms = ({ platforms = [] }: PluginManifest) =>
  uniq(platforms).filter((platform) => PLATFORMS.includes(platform))

export const isPlatformSupported = (manifest: PluginManifest): boolean =>
  supportedPlatforms(manifest).includes(process.platform)

export function assertPlatformSupported(manifest: PluginManifest) {
  if (isPlatformSupported(manifest)) return
  const { pluginId } = manifest
  const supported = supportedPlatforms(manifest).join(', ')
  const message = `Plugin ${pluginId} is not supported on ${process.platform}. Supported platforms: ${supported}`
  throw new PluginError(pluginId, 'PLATFORM_NOT_SUPPORTED', message)
}

/** Returns the address and the digest of the entry's package for this system. Missing values are "". */
export function packageOf(entry: PluginManifest): { link: string; digest: string } {
  const forSystem = (mac?: string, windows?: string) =>
    (process.platform === 'darwin' && mac) || (process.platform === 'win32' && windows)
  return {
    link: forSystem(entry.macLink, entry.winLink) || entry.link || '',
    digest: forSystem(entry.macFileHash, entry.winFileHash) || entry.fileHash || '',
  }
}
