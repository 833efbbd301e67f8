// Installs a plugin whose operations are written by each test, behind the real request handlers.
import { beforeAll, beforeEach } from 'vitest'
import type { PluginInstance } from '../../../../base/plugin/instance'
import { installProbe } from '../../../../tests/plugins/pack-probe'
import { aiServices } from '../../../agent'
import { userDataFolder } from '../../../host'
import { ownUserData } from '../../../host/testing/own-user-data'
import { pluginRequests } from '../..'
import { fakeDesktop } from '../../testing/fake-desktop'

/** Call it at the top of a test file. `operations` is emptied before each test. */
export function scriptedPlugin(pluginId: string) {
  ownUserData()
  const operations: PluginInstance = {}
  Reflect.set(globalThis, 'scriptedOperations', operations)
  const main = 'exports.getInstance = () => globalThis.scriptedOperations'
  const pluginDir = installProbe(userDataFolder(), { pluginId }, { 'index.js': main })
  const { window, register, ask, pushes } = fakeDesktop()

  beforeAll(() => register(pluginRequests(aiServices)))
  beforeEach(() => {
    window.pushes.length = 0
    for (const name of Object.keys(operations)) Reflect.deleteProperty(operations, name)
  })
  return { operations, pluginDir, window, ask, pushes }
}

/** Calls a callback that the host has passed in an operation's options. */
export const report = (callback: unknown, value: unknown) => (callback as (value: unknown) => void)(value)
