import { join } from 'node:path'
import { isRecord } from '../../../base/values'
import type { InstalledPlugin } from '../../../bridge/plugins'
import { appLogger, putAside, readJson, removeFile, writeJson } from '../../host'

/** The plugins that the user has removed, which no built-in package brings back. It mirrors `uninstall.json`. */
export class UninstalledList {
  readonly #path: string
  #plugins = new Map<string, InstalledPlugin>()

  constructor(pluginFolder: string) {
    this.#path = join(pluginFolder, 'uninstall.json')
  }

  get plugins(): ReadonlyMap<string, InstalledPlugin> {
    return this.#plugins
  }

  /** A damaged file is put aside and counts as empty. */
  async load(): Promise<void> {
    try {
      const stored = await readJson<Record<string, InstalledPlugin>>(this.#path, {})
      if (!isRecord(stored)) {
        await putAside(this.#path)
        throw new SyntaxError(`${this.#path} holds no object`)
      }
      this.#plugins = new Map(Object.entries(stored))
    } catch (error) {
      appLogger.error('Failed to read the uninstalled plugins:', error)
      if (error instanceof SyntaxError) await removeFile(this.#path)
    }
  }

  async add(plugin: InstalledPlugin): Promise<void> {
    this.#plugins.set(plugin.pluginId, plugin)
    await this.#save()
  }

  async remove(pluginId: string): Promise<void> {
    if (this.#plugins.delete(pluginId)) await this.#save()
  }

  #save() {
    return writeJson(this.#path, Object.fromEntries(this.#plugins), 2)
  }
}
