// An installed plugin whose operations each test writes itself, behind the real request handlers.
import { beforeAll, beforeEach } from 'vitest'
import type { PluginInstance } from '../../../../base/plugin/instance'
import type { PushMessage } from '../../../../bridge/records'
import { installProbe } from '../../../../tests/plugins/pack-probe'
import { aiServices } from '../../../agent'
import { userDataFolder } from '../../../host'
import { RequestTable } from '../../../host/requests'
import { FakePlatform, FakeWindow } from '../../../host/testing/fake-platform'
import { ownUserData } from '../../../host/testing/own-user-data'
import { pluginRequests } from '../..'

/** Call it at the top of a test file. `operations` is emptied before each test. */
export function scriptedPlugin(pluginId: string) {
  ownUserData()
  const operations: PluginInstance = {}
  Reflect.set(globalThis, 'scriptedOperations', operations)
  const main = 'exports.getInstance = () => globalThis.scriptedOperations'
  const pluginDir = installProbe(userDataFolder(), { pluginId }, { 'index.js': main })
  const window = new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })
  const table = new RequestTable()

  beforeAll(() => table.add(pluginRequests(aiServices)({ platform: new FakePlatform(), window })))
  beforeEach(() => {
    window.pushes.length = 0
    for (const name of Object.keys(operations)) Reflect.deleteProperty(operations, name)
  })
  return {
    operations,
    pluginDir,
    window,
    ask: (name: string, ...args: unknown[]) => table.answer(`plugin.${name}`, args),
    pushes: () => window.pushes.map(([, push]) => push as PushMessage),
  }
}

/** Calls a callback that the host has put into an operation's options. */
export const report = (callback: unknown, value: unknown) => (callback as (value: unknown) => void)(value)
