// Manages the plugin folder on disk. A version folder, "<id>@<version>", is only created and removed by renaming, so
// that it is complete even if the host is killed. Unfinished folders have no "@" in their names.
import { mkdir, readdir, rename, writeFile } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { isNewerVersion } from '../../../base/versions'
import type { InstalledPlugin, PluginManifest } from '../../../bridge/plugins'
import { appLogger, createUuid, ensureFolder, entryOf, pathExists, removeInside } from '../../host'
import { isPlatformSupported, MANIFEST_FILE, mergeManifestWithBuiltin, readManifest } from './manifest'
import { forgetModulesBelow, markAsCommonJs } from './modules'

const WORK_PREFIX = '_install_'
/** Matches "_replaced_<id>_<version>", the name of a folder while it is replaced by another one of the same version. */
const REPLACED = /^_replaced_(.+)_([\d.]+)$/

/** This file marks the version folders of packages that the user has imported from a file. */
const FOREIGN_MARK = '.foreign'

export const markAsForeign = (folder: string) => writeFile(join(folder, FOREIGN_MARK), '')

const versionInName = (name: string) => /@([\d.]+)$/.exec(name)?.[1]

/** Returns the version in the name of a version folder, or of a package without its extension. */
export function parsePluginDirVersion(name: string): string {
  const version = versionInName(name)
  if (!version) throw new Error(`Invalid plugin name format: ${name}`)
  return version
}

export class PluginFolder {
  readonly path: string

  constructor(path: string) {
    this.path = resolve(path)
  }

  dataFolder(pluginId: string): string {
    return entryOf(this.path, pluginId)
  }

  /** Returns the newest version of each plugin that runs on this system. */
  async readInstalled(): Promise<InstalledPlugin[]> {
    await ensureFolder(this.path)
    const newest = new Map<string, InstalledPlugin>()
    for (const name of await this.#versionFolders()) {
      try {
        const plugin = await this.#readVersionFolder(name)
        const other = plugin && newest.get(plugin.pluginId)
        if (plugin && !isNewerVersion(other?.version, plugin.version)) newest.set(plugin.pluginId, plugin)
      } catch (error) {
        appLogger.error(`Error loading config for plugin ${name}:`, error)
      }
    }
    return [...newest.values()]
  }

  /** Calls `work` with a new empty folder, and removes the folder afterwards unless it was passed to `place`. */
  async withWorkFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
    const name = WORK_PREFIX + createUuid()
    await mkdir(join(this.path, name), { recursive: true })
    try {
      return await work(join(this.path, name))
    } finally {
      await this.#removeLeftover(name)
    }
  }

  /** Renames a work folder to the version folder of the manifest, and returns the plugin's record. */
  async place(workFolder: string, manifest: PluginManifest): Promise<InstalledPlugin> {
    const { pluginId, version } = manifest
    const target = entryOf(this.path, `${pluginId}@${version}`)
    markAsCommonJs(workFolder)
    if (!(await pathExists(target))) {
      await rename(workFolder, target)
      return toInstalledPlugin(target, manifest)
    }
    const replaced = join(this.path, `_replaced_${pluginId}_${version}`)
    await rename(target, replaced)
    await rename(workFolder, target).catch(async (error) => {
      await rename(replaced, target)
      throw error
    })
    await this.removeVersionFolder(replaced)
    return toInstalledPlugin(target, manifest)
  }

  async removeVersionFolder(folder: string): Promise<void> {
    if (!(await pathExists(folder))) return
    forgetModulesBelow(folder)
    const name = WORK_PREFIX + createUuid()
    await rename(entryOf(this.path, basename(folder)), join(this.path, name))
    await this.#removeLeftover(name)
  }

  /** Removes the folders of versions older than `keptVersion`. Never throws. */
  async removeOlderVersions(pluginId: string, keptVersion: string): Promise<void> {
    const names = await this.#versionFolders().catch((error) => {
      appLogger.error(`Failed to remove old plugins for ${pluginId}:`, error)
      return []
    })
    for (const name of names.filter((one) => one.startsWith(`${pluginId}@`))) {
      try {
        if (isNewerVersion(keptVersion, parsePluginDirVersion(name)))
          await this.removeVersionFolder(join(this.path, name))
      } catch (error) {
        appLogger.error(`Failed to remove old plugin directory ${name}:`, error)
      }
    }
  }

  /** Cleans up after a host that was killed during an install. Must not be called while an install is running. */
  async removeLeftovers(): Promise<void> {
    for (const name of await readdir(this.path)) {
      const [, pluginId, version] = REPLACED.exec(name) ?? []
      const original = join(this.path, `${pluginId}@${version}`)
      if (pluginId && !(await pathExists(original))) await rename(join(this.path, name), original)
      else if (pluginId || name.startsWith(WORK_PREFIX)) await this.#removeLeftover(name)
    }
  }

  async #versionFolders(): Promise<string[]> {
    const entries = await readdir(this.path, { withFileTypes: true })
    return entries.filter((entry) => entry.isDirectory() && entry.name.includes('@')).map(({ name }) => name)
  }

  async #readVersionFolder(name: string): Promise<InstalledPlugin | undefined> {
    const folder = join(this.path, name)
    if (!(await pathExists(join(folder, MANIFEST_FILE)))) {
      await removeInside(this.path, name)
      return undefined
    }
    const plugin = await toInstalledPlugin(folder, await readManifest(folder, versionInName(name)))
    if (isPlatformSupported(plugin)) return plugin
    appLogger.info(`[plugin-manager] Skip plugin config for ${plugin.pluginId}: unsupported platform`)
    return undefined
  }

  /** Failures are only logged, because leftovers do no harm and the next start tries again. */
  #removeLeftover(name: string): Promise<void> {
    return removeInside(this.path, name).catch((error) => appLogger.warn(`Failed to remove ${name}:`, error))
  }
}

/** Returns the record of the installed table for a version folder. */
export async function toInstalledPlugin(
  pluginDir: string,
  manifest: PluginManifest,
): Promise<InstalledPlugin> {
  const localIcon = join(pluginDir, 'icon.png')
  const componentPath = join(pluginDir, 'components.js')
  const isForeign = await pathExists(join(pluginDir, FOREIGN_MARK))
  return {
    ...mergeManifestWithBuiltin(manifest, isForeign),
    ...((await pathExists(localIcon)) && { localIcon }),
    ...((await pathExists(componentPath)) && { componentPath }),
    pluginDir,
    isInstalled: true,
    ...(isForeign && { isForeign }),
  }
}
