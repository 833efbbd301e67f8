// Installs versions from built-in packages, from files and from a server. The package is always unpacked into a work
// folder and checked there, so that an invalid package never affects the installed version.
import { failedReply } from '../../../base/errors/coded-error'
import { messageOf } from '../../../base/values'
import type { InstalledPlugin, PluginInstallResult, PluginManifest } from '../../../bridge/plugins'
import {
  appLogger,
  extractArchive,
  isUnconfiguredEndpoint,
  PluginError,
  pathExists,
  rewritePluginPackageUrl,
} from '../../host'
import { sha256File } from '../../library'
import { type BuiltinPackage, type BuiltinPackages, skipped } from './builtin-packages'
import type { InstalledTable } from './installed-table'
import type { ManagerEvents } from './manager-events'
import {
  assertPlatformSupported,
  invalidManifest,
  mergeManifestWithBuiltin,
  packageOf,
  parseManifest,
  readManifest,
} from './manifest'
import { findMainModule } from './modules'
import type { PackageDownload, PackageDownloads, TransferOptions } from './package-downloads'
import { markAsForeign, type PluginFolder } from './plugin-folder'

export interface PluginInstallProgress {
  /** The progress in percent, or -1 when the server doesn't report a length. */
  progress: number
  pluginId: string
  status?: string
  /** The key of an interface text, or the message of a failure. */
  message?: string
}

export interface InstallOptions extends Pick<TransferOptions, 'agent' | 'downloadFile'> {
  progressCallback?(report: PluginInstallProgress): void
  /** Installs the version even when it is not newer than the installed one. */
  force?: boolean
}

export interface LocalInstallOptions extends InstallOptions {
  /** Called before the package is installed. `replaced` is the installed plugin with the same id. */
  approve?(manifest: PluginManifest, replaced: InstalledPlugin | undefined): Promise<boolean>
}

const LOCAL_STEPS = {
  start: { progress: 10, status: 'selecting', message: 'word_1276' },
  found: { progress: 20, status: 'validating', message: 'word_1275' },
  unpacking: { progress: 30, status: 'extracting', message: 'word_1269' },
  unpacked: { progress: 50, status: 'extracting', message: 'word_1270' },
  manifestRead: { progress: 60, status: 'validating', message: 'word_1271' },
  checked: { progress: 70, status: 'installing', message: 'word_1272' },
  replacing: { progress: 75, status: 'installing', message: 'word_1273' },
  placing: { progress: 80, status: 'installing', message: 'word_1277' },
  placed: { progress: 90, status: 'installing', message: 'word_1274' },
  installed: { progress: 100, status: 'completed', message: 'word_1267' },
}

type Report = (step: Omit<PluginInstallProgress, 'pluginId'>) => void

class DigestMismatch extends Error {}

export class Installer {
  constructor(
    private readonly folder: PluginFolder,
    private readonly table: InstalledTable,
    private readonly builtins: BuiltinPackages,
    private readonly downloads: PackageDownloads,
    private readonly events: ManagerEvents,
  ) {}

  /** Installs the built-in packages that are newer than what is installed, except those that the user has removed. */
  async installBuiltins(): Promise<void> {
    const uninstalled = await this.table.uninstalled.read()
    for (const file of await this.builtins.files()) {
      const { pluginId, version } = file
      if (!this.table.lacks(file)) {
        const installed = this.table.require(pluginId).version
        console.log(
          `Skipping plugin ${pluginId}: version ${installed} is newer than builtin version ${version}`,
        )
      } else if (!uninstalled.has(pluginId)) {
        await this.#installBuiltin(file).catch(skipped(file.path))
      }
    }
  }

  async installFromLocal(path: string, options: LocalInstallOptions): Promise<PluginInstallResult> {
    const report: Report = (step) => options.progressCallback?.({ ...step, pluginId: 'local-import' })
    try {
      report(LOCAL_STEPS.start)
      if (!(await pathExists(path)))
        throw new PluginError('system', 'FILE_NOT_FOUND', `Plugin file not found: ${path}`)
      report(LOCAL_STEPS.found)
      const plugin = await this.folder.withWorkFolder((work) =>
        this.#installFile(path, work, options, report),
      )
      return { success: true, pluginsConfig: this.table.plugins, plugin }
    } catch (error) {
      report({ progress: 0, status: 'error', message: messageOf(error) || 'word_1268' })
      return failedReply(error)
    }
  }

  /**
   * Installs an entry of the plugin list. When the same version is built in, its package is used instead of a
   * download.
   */
  async installFromOnline(listEntry: unknown, options: InstallOptions): Promise<PluginInstallResult> {
    try {
      const entry = parseManifest(listEntry)
      assertPlatformSupported(entry)
      if (options.force || this.table.lacks(entry)) {
        const builtin = await this.builtins.find(entry)
        await (builtin ? this.#installBuiltin(builtin, options.force) : this.#installDownload(entry, options))
      } else {
        const installed = this.table.require(entry.pluginId).version
        appLogger.info(
          `Skipping plugin: version ${entry.version} is not newer than installed version ${installed}`,
        )
      }
      return { success: true, pluginsConfig: this.table.plugins }
    } catch (error) {
      return failedReply(error)
    }
  }

  #installBuiltin(file: BuiltinPackage, force?: boolean) {
    return this.folder.withWorkFolder(async (work) => {
      await this.table.install(work, await unpackAs(file, file.path, work), force)
    })
  }

  async #installFile(path: string, work: string, { force, approve }: LocalInstallOptions, report: Report) {
    report(LOCAL_STEPS.unpacking)
    await extractArchive(path, work)
    report(LOCAL_STEPS.unpacked)
    const manifest = await readManifest(work)
    const { pluginId, version } = manifest
    report(LOCAL_STEPS.manifestRead)
    assertLoadable(work, manifest)
    report(LOCAL_STEPS.checked)

    if (!force && !this.table.lacks(manifest)) throw notNewer(pluginId)
    const replaced = this.table.get(pluginId)
    if (approve && !(await approve(manifest, replaced)))
      throw new PluginError(pluginId, 'DECLINED', 'The user declined the plugin')
    if (replaced) report(LOCAL_STEPS.replacing)
    report(LOCAL_STEPS.placing)
    await markAsForeign(work)
    const plugin = await this.table.install(work, manifest, force)
    if (!plugin) throw notNewer(pluginId) // Another install has finished in the meantime.
    report(LOCAL_STEPS.placed)
    report(LOCAL_STEPS.installed)
    if (replaced) this.events.emitEvent('onPluginUpdate', pluginId, replaced.version, version)
    else this.events.emitEvent('onInstall', pluginId)
    return plugin
  }

  async #installDownload(
    entry: PluginManifest,
    { agent, downloadFile, progressCallback, force }: InstallOptions,
  ) {
    const { pluginId } = entry
    const url = rewritePluginPackageUrl(packageOf(entry).link)
    if (!url || isUnconfiguredEndpoint(url))
      throw new PluginError(pluginId, 'DOWNLOAD_URL_NOT_FOUND', 'Download URL not found')

    const download = this.downloads.start(pluginId)
    const onProgress = (progress: number) => progressCallback?.({ progress, pluginId })
    try {
      this.events.emitEvent('onDownloadStart', pluginId, url)
      await download
        .fetch(url, { agent, downloadFile, onProgress })
        .catch(failWith('Failed to download plugin: '))
      this.events.emitEvent('onDownloadComplete', pluginId, download.path)
      await this.#placeDownload(entry, download, force).catch(
        failWith('Failed to process downloaded plugin: '),
      )
    } catch (error) {
      download.signal.throwIfAborted()
      this.events.emitEvent('onDownloadError', pluginId, messageOf(error))
      throw error
    } finally {
      await download.dispose()
    }
  }

  async #placeDownload(entry: PluginManifest, download: PackageDownload, force?: boolean) {
    const digest = await sha256File(download.path)
    if (digest !== packageOf(entry).digest)
      throw new DigestMismatch(`Downloaded file hash (${digest}) does not match`)
    download.signal.throwIfAborted()
    await this.folder.withWorkFolder(async (work) => {
      await unpackAs(entry, download.path, work)
      download.signal.throwIfAborted()
      download.release()
      await this.table.install(work, entry, force)
    })
  }
}

/** Unpacks a package whose id and version are known beforehand, and returns its checked manifest. */
async function unpackAs(expected: Omit<BuiltinPackage, 'path'>, archive: string, work: string) {
  await extractArchive(archive, work)
  const manifest = await readManifest(work, expected.version)
  if (manifest.pluginId !== expected.pluginId) throw invalidManifest()
  assertLoadable(work, manifest)
  return manifest
}

function assertLoadable(folder: string, manifest: PluginManifest) {
  assertPlatformSupported(mergeManifestWithBuiltin(manifest))
  findMainModule(folder, manifest)
}

const notNewer = (pluginId: string) =>
  new PluginError(pluginId, 'VERSION_NOT_NEWER', `Skipping plugin: plugin ${pluginId} is already installed`)

const failWith = (prefix: string) => (cause: unknown) => {
  throw cause instanceof DigestMismatch ? cause : new Error(prefix + messageOf(cause), { cause })
}
