// Loads a plugin's CommonJS files into the host, and removes them from the module cache so that a new version's code
// is used.
import { existsSync, realpathSync, statSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join, sep } from 'node:path'
import type { PluginModule } from '../../../base/plugin/instance'
import type { PluginManifest } from '../../../bridge/plugins'
import { inside, PluginError } from '../../host'

const nodeRequire = createRequire(import.meta.url)

/** Loads the main module and everything that it requires without using the module cache. */
export function loadMainModule(folder: string, manifest: PluginManifest): PluginModule {
  const main = findMainModule(folder, manifest)
  forgetModulesBelow(folder)
  const exported = loadScript(folder, main) as PluginModule & { default?: PluginModule }
  return exported?.default?.getInstance ? exported.default : exported
}

export function findMainModule(folder: string, { pluginId, main }: PluginManifest): string {
  const path = main && inside(folder, main)
  if (path && statSync(path, { throwIfNoEntry: false })?.isFile()) return path
  throw new PluginError(pluginId, 'MAIN_NOT_FOUND', 'Main not found')
}

/** Loads a single file of the folder without using the module cache. */
export function loadScript(folder: string, path: string): unknown {
  markAsCommonJs(folder)
  delete nodeRequire.cache[realpathSync(path)]
  return nodeRequire(path)
}

/** Without its own `package.json`, a plugin would be loaded as ES modules when a folder above it is such a package. */
export function markAsCommonJs(folder: string) {
  const marker = join(folder, 'package.json')
  if (!existsSync(marker)) writeFileSync(marker, '{ "type": "commonjs" }\n')
}

export function forgetModulesBelow(folder: string) {
  const prefix = realpathSync(folder) + sep // The keys of the cache are real paths.
  for (const path of Object.keys(nodeRequire.cache)) {
    if (path.startsWith(prefix)) delete nodeRequire.cache[path]
  }
}
