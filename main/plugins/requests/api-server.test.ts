import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { installProbe } from '../../../tests/plugins/pack-probe'
import { userDataFolder } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { newFolder, startPluginHost } from '../testing/plugin-host'
import { callOperation } from './operations'

ownUserData()
for (const level of ['log', 'info', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
installProbe(userDataFolder())
installProbe(userDataFolder(), { pluginId: 'APIServer' })
// This plugin answers with just the model and size it was given, so a reply reveals which of the
// merged settings won.
installProbe(
  userDataFolder(),
  { pluginId: 'Echo' },
  { 'index.js': 'exports.getInstance = () => ({ translate: ({ model, size }) => ({ model, size }) })' },
)

/** Returns a function that calls one of the callbacks like the server plugin does. */
async function startServer() {
  const { ask, manager } = await startPluginHost()
  // `listed` has settings of its own and also an entry in the service list of `Echo`, whereas
  // `stored` has only settings of its own. A reply with the model `hidden` would mean that the
  // wrong source was used.
  await ask('plugin.setPluginsConfig', {
    stored: { model: 'of the provider', size: 1 },
    listed: { model: 'hidden' },
    Echo: { serviceList: [{ provider: 'listed', model: 'of the plugin', size: 1 }] },
  })
  expect(await ask('start-api-server')).toEqual({ success: true, port: expect.any(Number) })
  // The check comes after the start, because it reports the state of a running service.
  expect(await ask('plugin.checkServiceStart', 'APIServer')).toBe(true)
  const server = await manager.getPluginInstance('APIServer')
  // The options are wrapped in a list, since `callContext` takes all arguments of the callback in
  // `args`.
  return (name: string, options: object) => callOperation(server, 'callContext', { name, args: [options] })
}

// Only the fields named in a row are compared. In the second row the request's size 2 beats the 1
// from the service list, while the model, which the request leaves out, still comes from that
// list.
test.each([
  [
    'pdfTranslate',
    { pluginId: 'Echo', provider: 'stored', signalId: 's' },
    { success: true, data: { model: 'of the provider', size: 1, signalId: 's' } },
  ],
  [
    'pdfTranslate',
    { pluginId: 'Echo', provider: 'listed', size: 2 },
    { data: { model: 'of the plugin', size: 2 } },
  ],
  [
    'pdfTranslate',
    { pluginId: 'Probe', inputs: [], fail: 'No pages' },
    { success: false, message: 'No pages' },
  ],
  ['pdfTranslate', { pluginId: 'None' }, { success: false, message: '翻译插件加载失败' }],
  ['ttsGenerate', { pluginId: 'Probe' }, { success: false, message: 'text or textPath is required' }],
  [
    'aiChat',
    { pluginId: 'Probe', query: 'Why?', signalId: 's' },
    { success: true, data: 'You asked: Why?', chatId: 's' },
  ],
  [
    'aiChat',
    { pluginId: 'Probe', fail: 'Cancelled' },
    { success: false, error: { message: 'Chat request aborted' } },
  ],
  ['aiChat', { pluginId: 'Probe', fail: 'Busy' }, { success: false, error: { message: 'Busy', code: 500 } }],
  ['aiChat', { pluginId: 'None' }, { success: false, message: '聊天插件加载失败' }],
])('%s of %j', async (name, options, reply) => {
  const call = await startServer()
  expect(await call(name, options)).toMatchObject(reply)
})

test('the text of a file is spoken', async () => {
  const call = await startServer()
  const textPath = join(newFolder(), 'text.txt')
  writeFileSync(textPath, 'Hello')
  const { data } = (await call('ttsGenerate', { pluginId: 'Probe', textPath })) as { data: string }
  // The reply's data is the path of a sound file, so the file itself has to be there.
  expect(existsSync(data)).toBe(true)
})
