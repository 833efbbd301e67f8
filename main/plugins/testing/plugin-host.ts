// For tests: starts the plugin requests of a host, on a fake desktop that displays nothing.

import { mkdtempSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import type { RequestAnswer, RequestName, SentArgs } from '../../../bridge/requests'
import { aiServices } from '../../agent'
import { appLogger, getAppPaths, resolveUserDataPath } from '../../host'
import { pluginRequests } from '..'
import { PluginManager } from '../manager'
import { fakeDesktop } from './fake-desktop'

/** Creates an empty folder inside the test file's user data. */
export const newFolder = () => mkdtempSync(resolveUserDataPath('folder-'))

/**
 * Starts a host with the current user data, so a second call simulates a restart. The host is disposed after the
 * test.
 */
export async function startPluginHost(builtinPlugins = newFolder()) {
  await PluginManager.current?.dispose()
  PluginManager.resetInstance()
  vi.stubEnv('SIVU_BUILTIN_PLUGINS', builtinPlugins)
  const { platform, window, table, register } = fakeDesktop()
  register(pluginRequests(aiServices))
  const manager = PluginManager.getInstance()
  onTestFinished(() => manager.dispose())
  await manager.getPluginsConfig()

  async function ask<Name extends RequestName>(
    name: Name,
    ...args: SentArgs<Name>
  ): Promise<RequestAnswer<Name>> {
    return (await table.answer(name, args)) as RequestAnswer<Name>
  }

  /** Returns the result of a plugin's method, and throws the request's error. */
  async function exec<Result>(method: string, options = {}, pluginId = 'Probe'): Promise<Result> {
    const reply = await ask('plugin.exec', pluginId, method, { needAgent: false, ...options })
    if (!reply.success) throw new Error(reply.error.message)
    return reply.data as Result
  }

  const describeProbe = (pluginId?: string) => exec<ProbeState>('describe', {}, pluginId)
  return { manager, platform, window, ask, exec, describeProbe, pluginFolder: getAppPaths().aiPlugin.path }
}

export interface ProbeState {
  version: string
  instanceId: string
  jobs: string[]
  context: Record<string, unknown>
}

export const readLogs = (): string =>
  appLogger
    .getLogFiles()
    .map((name) => readFileSync(join(appLogger.folder, name), 'utf8'))
    .join('')
