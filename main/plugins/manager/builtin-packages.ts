// Reads the packages that come with the application: files named "<id>@<version>.zevar".
import { basename, join } from 'node:path'
import { compact, once } from 'es-toolkit'
import type { PluginManifest } from '../../../bridge/plugins'
import { appLogger, pathExists, readFrom7z } from '../../host'
import { listFilesByExtension } from '../../library'
import {
  invalidManifest,
  isPlatformSupported,
  MANIFEST_FILE,
  mergeManifestWithBuiltin,
  parseManifestText,
} from './manifest'
import { parsePluginDirVersion } from './plugin-folder'

const PACKAGE_EXTENSION = '.zevar'

export interface BuiltinPackage {
  pluginId: string
  version: string
  path: string
}

/**
 * An invalid package is logged and left out. The results are cached, because the folder doesn't change while the
 * application runs.
 */
export class BuiltinPackages {
  constructor(private readonly folder: string | undefined) {}

  readonly files = once(async (): Promise<BuiltinPackage[]> => {
    const { folder } = this
    if (!folder || !(await pathExists(folder))) return []
    const names = await listFilesByExtension(folder, PACKAGE_EXTENSION).catch(skipped(folder))
    return compact((names ?? []).map((name) => toPackage(join(folder, name))))
  })

  /** Returns the manifests of the packages that run on this system. */
  readonly entries = once(async (): Promise<PluginManifest[]> => {
    const entries: (PluginManifest | undefined)[] = []
    // The packages are read one after the other, because starting a process for each of them at once would block the
    // host for more than 100 ms.
    for (const file of await this.files()) entries.push(await readEntry(file).catch(skipped(file.path)))
    return compact(entries).filter(isPlatformSupported)
  })

  async find({ pluginId, version }: PluginManifest): Promise<BuiltinPackage | undefined> {
    return (await this.files()).find((file) => file.pluginId === pluginId && file.version === version)
  }
}

function toPackage(path: string): BuiltinPackage | undefined {
  const name = basename(path, PACKAGE_EXTENSION)
  try {
    return { version: parsePluginDirVersion(name), pluginId: name.slice(0, name.indexOf('@')), path }
  } catch (error) {
    return skipped(path)(error)
  }
}

async function readEntry({ path, pluginId, version }: BuiltinPackage): Promise<PluginManifest> {
  const manifest = parseManifestText(String(await readFrom7z(path, MANIFEST_FILE)), version)
  if (manifest.pluginId !== pluginId) throw invalidManifest()
  return mergeManifestWithBuiltin(manifest)
}

export const skipped =
  (path: string) =>
  (error: unknown): undefined => {
    appLogger.error(`Skipping built-in plugin package ${basename(path)}:`, error)
  }
