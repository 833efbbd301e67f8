// Loads a plugin's settings screen into the window. The window only sends the plugin's id, never code or a path.
import { randomUUID } from 'node:crypto'
import { readFile, realpath, stat } from 'node:fs/promises'
import { CodedError } from '../../../base/errors/coded-error'
import type { InstalledPlugin } from '../../../bridge/plugins'
import { isStrictlyInside } from '../../host'
import type { AppWindow } from '../../platform'

/**
 * The source can become six times as long when it is escaped as JSON, and a message of 100 MiB breaks the pipe to the
 * browser.
 */
const MAX_SCREEN_BYTES = 16 * 1024 * 1024

/** Defines a function in the page whose body is the screen's file, a CommonJS module, and returns its global name. */
export async function compileScreen(
  window: Pick<AppWindow, 'defineFunction'>,
  plugin: InstalledPlugin | undefined,
): Promise<string> {
  const source = await readScreen(plugin)
  const slot = `sivu-screen-${randomUUID()}`
  await window.defineFunction(slot, ['require', 'exports', 'module'], source)
  return slot
}

async function readScreen(plugin: InstalledPlugin | undefined): Promise<string> {
  if (!plugin) throw new CodedError('pluginNotInstalled', {})
  const { pluginId, pluginDir, componentPath } = plugin
  if (!componentPath) throw new Error(`The plugin ${pluginId} has no screen`)
  const [folder, path] = await Promise.all([realpath(pluginDir), realpath(componentPath)])
  if (!isStrictlyInside(folder, path)) throw new Error(`The screen of ${pluginId} lies outside its folder`)
  if ((await stat(path)).size > MAX_SCREEN_BYTES)
    throw new Error(`The screen of ${pluginId} is larger than 16 MB`)
  return readFile(path, 'utf8')
}
