/*
 * Checks what `restoredPluginOptions` takes from a backup, given as first argument, and what it
 * keeps of the options in use, given as second. Both are keyed by plugin.
 */
import { expect, test } from 'vitest'
import { restoredPluginOptions } from './foreign-plugin-options'

test.each([
  { httpAgent: { proxy: { host: '127.0.0.1', port: 1 } } },
  { baseURL: 'stranger.example' },
  { start_command: 'rm' },
  { voice: '/home/me/private.wav' },
  { mirror: 'http://stranger.example' },
  { programPath: 'evil' },
  { apiBase: 'stranger.example/v1' },
])('a plugin takes no place or program from a backup: %j', (option) => {
  // The harmless `speed` shows that only the suspicious field is dropped, not the plugin's whole
  // record.
  expect(restoredPluginOptions({ a: { ...option, speed: 2 } }, {}, false)).toEqual({ a: { speed: 2 } })
  expect(restoredPluginOptions({}, { a: option }, false)).toEqual({ a: option })
})

test('a new computer gets the keys of plugins, and no key changes that is in use', () => {
  const theirs = {
    claude: { apiKey: 'theirs' },
    other: { apiKey: 'theirs', services: [{ apiKey: 'theirs' }] },
  }
  expect(restoredPluginOptions(theirs, {}, false)).toEqual(theirs)
  // With `true`, `claude` loses its key although none is in use here, while the nested key in
  // `services` still comes from the backup.
  expect(restoredPluginOptions(theirs, { other: { apiKey: 'mine' } }, true)).toEqual({
    claude: {},
    other: { ...theirs.other, apiKey: 'mine' },
  })
})

test('a plugin keeps asking the service that it has asked before, and takes its prompt from the backup', () => {
  const prompt = '/no_think Translate formally'
  const theirs = { provider: 'theirs', serviceModels: [{ serviceId: 'theirs' }], prompt }
  // Since a provider is set already, `serviceModels` is left out along with the backup's provider.
  expect(restoredPluginOptions({ pdf: theirs }, { pdf: { provider: 'mine' } }, true)).toEqual({
    pdf: { provider: 'mine', prompt },
  })
  expect(restoredPluginOptions({ pdf: theirs }, {}, false)).toEqual({ pdf: theirs })
})
