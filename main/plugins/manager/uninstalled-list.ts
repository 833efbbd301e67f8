import { join } from 'node:path'
import { Mutex } from 'es-toolkit'
import { isRecord } from '../../../base/values'
import type { InstalledPlugin } from '../../../bridge/plugins'
import { appLogger, putAside, readJson, removeFile, writeJson } from '../../host'

type Plugins = Map<string, InstalledPlugin>

/**
 * The plugins that the user has removed, which no built-in package brings back. `uninstall.json` is not cached, because
 * restoring a backup replaces it while the host runs.
 */
export class UninstalledList {
  readonly #path: string
  readonly #changing = new Mutex()

  constructor(pluginFolder: string) {
    this.#path = join(pluginFolder, 'uninstall.json')
  }

  /** A damaged file is renamed and counts as empty. */
  async read(): Promise<Plugins> {
    try {
      const stored = await readJson<Record<string, InstalledPlugin>>(this.#path, {})
      if (!isRecord(stored)) {
        await putAside(this.#path)
        throw new SyntaxError(`${this.#path} holds no object`)
      }
      return new Map(Object.entries(stored))
    } catch (error) {
      appLogger.error('Failed to read the uninstalled plugins:', error)
      if (error instanceof SyntaxError) await removeFile(this.#path)
      return new Map()
    }
  }

  add(plugin: InstalledPlugin): Promise<void> {
    return this.#change((plugins) => {
      plugins.set(plugin.pluginId, plugin)
      return true
    })
  }

  remove(pluginId: string): Promise<void> {
    return this.#change((plugins) => plugins.delete(pluginId))
  }

  /** The list is only written when `change` returns true. */
  async #change(change: (plugins: Plugins) => boolean) {
    await this.#changing.acquire()
    try {
      const plugins = await this.read()
      if (change(plugins)) await writeJson(this.#path, Object.fromEntries(plugins), 2)
    } finally {
      this.#changing.release()
    }
  }
}
