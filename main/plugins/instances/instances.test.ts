import { rmSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { pathToFileURL } from 'node:url'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { installProbe, packProbe } from '../../../tests/plugins/pack-probe'
import {
  ensureFolder,
  ffmpegPath,
  getAppPaths,
  hostedModelRequests,
  resolveUserDataPath,
  storeSetting,
  userDataFolder,
  writeJson,
} from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { newFolder, readLogs, startPluginHost } from '../testing/plugin-host'
import { loadConfiguredPlugin } from '.'

ownUserData()
const printed = (['log', 'info', 'warn', 'error'] as const).map((level) =>
  vi.spyOn(console, level).mockReturnValue(),
)

beforeEach(() => {
  rmSync(getAppPaths().aiPlugin.path, { recursive: true })
  installProbe(userDataFolder())
})

const answerOf = (port: number) => text(connect(port, '127.0.0.1'))

function isRunning(pid: number) {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('calls share one instance until the settings change, and no setting replaces a member of the host', async () => {
  const { ask, describeProbe } = await startPluginHost()
  const instanceIds = async () =>
    new Set((await Promise.all([1, 2, 3].map(() => describeProbe()))).map((one) => one.instanceId))
  const before = await instanceIds()
  expect(before.size).toBe(1)
  await ask('plugin.setPluginsConfig', { Other: { size: 1 } })
  expect(await instanceIds()).toEqual(before)

  await ask('plugin.setPluginsConfig', { Probe: { size: 2, ffmpegPath: 'mine' } })
  const after = await instanceIds()
  expect(after.size).toBe(1)
  expect(after).not.toEqual(before)
  expect((await describeProbe()).context).toMatchObject({ size: 2, ffmpegPath })

  expect(await ask('plugin.loadPlugin', 'Probe', { size: 3 })).toEqual({ success: true })
  expect((await describeProbe()).context.size).toBe(3)
})

test('exec takes options as text, and adds the proxy unless `needAgent` is false', async () => {
  const { ask } = await startPluginHost()
  await storeSetting('proxy', {
    type: 'custom',
    proxy: [{ type: 'http', hostname: '127.0.0.1', port: 9, active: true }],
  })
  onTestFinished(async () => void (await storeSetting('proxy', { type: 'none' })))
  expect(await ask('plugin.exec', 'Probe', 'echo')).toEqual({ success: true, data: { hasAgent: true } })
  expect(await ask('plugin.exec', 'Probe', 'echo', '{"a":1,"needAgent":false}')).toEqual({
    success: true,
    data: { a: 1, hasAgent: false },
  })
})

test.each([
  ['Probe', 'plainValue', 'Plugin method not found: plainValue'],
  ['Probe', 'returnFunction', 'A function cannot cross the bridge'],
  ['Missing', 'describe', 'Plugin not installed'],
  ['Throws', 'describe', 'Failed to load plugin: at load'],
  ['Empty', 'describe', 'Plugin Empty not found'],
  ['Null', 'describe', 'Plugin not found'],
])('exec of %s.%s answers "%s", and harms no other plugin', async (pluginId, method, message) => {
  const mains = {
    Throws: 'throw new Error("at load")',
    Empty: '',
    Null: 'exports.default = { getInstance: () => null }',
  }
  for (const [id, main] of Object.entries(mains))
    installProbe(userDataFolder(), { pluginId: id }, { 'index.js': main })
  const { ask, describeProbe } = await startPluginHost()
  expect(await ask('plugin.exec', pluginId, method)).toMatchObject({ success: false, error: { message } })
  expect((await describeProbe()).version).toBe('1.0.0')
})

test.each([
  ['work', { size: 1 }],
  ['fail to load', { failToStart: 'Bad settings' }],
])('cancel, check and stop reach a replaced instance when the new settings %s', async (_, settings) => {
  const { ask, exec, describeProbe, manager } = await startPluginHost()
  const { port } = (await ask('plugin.startPluginService', 'Probe')) as { port: number }
  const job = exec('work', { signalId: 'job', hold: true }).catch((error) => error.message)
  await expect.poll(async () => (await describeProbe()).jobs).toEqual(['job'])
  await ask('plugin.setPluginsConfig', { Probe: settings })
  await ask('plugin.loadPlugin', 'Probe')

  expect(await exec('cancelProcess', { signalId: 'job' })).toBe(true)
  expect(await job).toBe('Cancelled')
  expect(await ask('plugin.checkServiceStart', 'Probe')).toBe(true)
  const [replaced] = manager.instances.all('Probe').slice(-1)
  expect(await ask('plugin.stopPluginService', 'Probe')).toEqual({ success: true, data: '服务停止成功' })
  await expect(answerOf(port)).rejects.toThrow('ECONNREFUSED')
  expect(manager.instances.all('Probe')).not.toContain(replaced)
})

test.each(['update', 'uninstall', 'quit'])(
  '%s ends the jobs, children and services of all instances',
  async (way) => {
    const { ask, exec, manager } = await startPluginHost()
    await ask('plugin.setPluginsConfig', { Probe: { hangOnCancel: way === 'uninstall' } })
    const job = exec('work', { signalId: 'job', hold: true }).catch((error) => error.message)
    const { port } = (await ask('plugin.startPluginService', 'Probe')) as { port: number }
    const child = await exec<number>('startChild')
    await ask('plugin.loadPlugin', 'Probe', {})
    expect(await answerOf(port)).toBe('1.0.0')

    if (way === 'update') await manager.installFromLocal(await packProbe(newFolder(), { version: '2' }))
    else if (way === 'uninstall') await ask('plugin.uninstallAIPlugin', 'Probe')
    else await manager.dispose()
    expect(await job).toBe('Cancelled')
    await expect(answerOf(port)).rejects.toThrow('ECONNREFUSED')
    await expect.poll(() => isRunning(child)).toBe(false)
    expect(manager.instances.all('Probe')).toEqual([])
  },
)

test("events reach the window, the downloader's progress twice, and one with a function is dropped", async () => {
  installProbe(userDataFolder(), { pluginId: 'Ytdlp' })
  const { exec, window } = await startPluginHost()
  const event = { type: 'download:progress', data: { uuid: 'u1' } }
  await exec('emit', { type: 'bad', data: { callback() {} } })
  await exec('emit', event)
  await exec('emit', event, 'Ytdlp')
  expect(window.pushes).toEqual([
    ['plugin-event:Probe', event],
    ['plugin-event:Ytdlp', event],
    ['renderer-message', { type: 'ytdlp:progress', data: { uuid: 'u1', signalId: 'u1' } }],
  ])
})

test('no key reaches a log, the console or an error', async () => {
  const { ask, exec } = await startPluginHost()
  const [stored, given] = ['sk-stored-key', 'sk-given-key']
  await ask('plugin.setPluginsConfig', { Probe: { apiKey: stored, fail: `Refused ${stored} and ${given}` } })
  const logsBefore = readLogs().length
  for (const spy of printed) spy.mockClear()

  await expect(exec('work', { token: given })).rejects.toThrow('Refused *** and ***')
  await ask('plugin.exec', 'Probe', 'work', `{"token": "${given}" oops`)
  await ask('plugin.setPluginsConfig', { Probe: { apiKey: stored } })
  const data = { options: { token: given }, text: `with ${stored}`, error: new Error(stored) }
  await ((await loadConfiguredPlugin('Probe')) as { emit(event: object): unknown }).emit({
    type: 'job:error',
    data,
  })

  const logs = readLogs().slice(logsBefore)
  expect(logs).toContain('[Probe] plugin:event')
  expect(logs + JSON.stringify(printed.map((spy) => spy.mock.calls))).not.toMatch(/sk-/)
})

test('voices have their samples: custom ones for every plugin, packaged ones for Qwen3TTS', async () => {
  const voices = [{ value: 'ryan', refText: ' Hello ' }]
  const files = { 'engine/voices/ryan.wav': '' }
  const pluginDir = installProbe(userDataFolder(), { pluginId: 'Qwen3TTS', voices }, files)
  installProbe(userDataFolder(), { voices }, files)
  const folder = resolveUserDataPath('SivuData/tts/voice-assets')
  const filePath = join(folder, 'mine.wav')
  await ensureFolder(folder)
  writeFileSync(filePath, '')
  await writeJson(join(folder, 'manifest.json'), [
    null,
    { id: 7, filePath, refText: 'Mine' },
    { id: 8, filePath: `${filePath}.gone` },
  ])

  const { exec } = await startPluginHost()
  const lookUp = (value: string, pluginId?: string) =>
    exec('callContext', { name: 'getVoiceInfoByValue', args: [value] }, pluginId)
  expect(await lookUp('sivu_7')).toEqual({ audioUrl: pathToFileURL(filePath).href, refText: 'Mine' })
  expect(await lookUp('ryan', 'Qwen3TTS')).toEqual({
    audioUrl: pathToFileURL(join(pluginDir, 'engine/voices/ryan.wav')).href,
    refText: 'Hello',
  })
  for (const value of ['sivu_8', 'ryan', '']) expect(await lookUp(value)).toEqual({ audioUrl: null })
})

test('plugin settings and presets are stored as they come', async () => {
  const { ask } = await startPluginHost()
  await expect(ask('get-plugin-settings')).rejects.toThrow('does not exist')
  await ask('set-plugin-settings', { a: 1 })
  expect(await ask('get-plugin-settings')).toEqual({ a: 1 })
  expect((await ask('plugin.getPluginsConfig')).aiAgentConfig).toBeNull()
  await ask('set-agent-info', [])
  expect((await ask('plugin.getPluginsConfig')).aiAgentConfig).toEqual([])
})

test('servers that nobody has named are not asked, and leave no warning', async () => {
  const logsBefore = readLogs().length
  const { ask, manager, platform, window } = await startPluginHost()
  await manager.forcedUpdates
  expect(await ask('plugin.getOnlinePluginList')).toEqual({ success: true, source: 'local', data: [] })
  expect(await hostedModelRequests({ platform, window })['license.getApiModels']?.()).toBeNull()
  expect(readLogs().slice(logsBefore)).not.toMatch(/\[(WARN|ERROR)\]/)
})
