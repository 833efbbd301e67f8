// Tests the example in `docs/plugins.md` exactly as an author would copy it.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { userDataFolder } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { startPluginHost } from '../testing/plugin-host'

ownUserData()

test('the plugin of the page for authors translates', async () => {
  const page = readFileSync(join(import.meta.dirname, '../../../docs/plugins.md'), 'utf8')
  // Takes the first block of a language, because the match is lazy, and the `s` flag lets it span
  // lines. If the page has no such block, the empty text makes the parsing of the manifest throw.
  const firstBlock = (language: string) =>
    page.match(new RegExp(`\`\`\`${language}\\n(.*?)\`\`\``, 's'))?.[1] ?? ''
  const manifest = firstBlock('json')
  const { pluginId, version, main } = JSON.parse(manifest)
  const folder = join(userDataFolder(), 'integration', `${pluginId}@${version}`)
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'manifest.json'), manifest)
  writeFileSync(join(folder, main), firstBlock('js'))

  // The host starts only after both files are written, so it finds the plugin installed.
  const { ask, window } = await startPluginHost()
  const request = { inputs: [{ text: 'a' }, { text: 'b' }], targetLanguage: 'en' }
  expect(await ask('plugin.translate', pluginId, request, { isStream: true })).toEqual({
    success: true,
    data: [{ text: 'A' }, { text: 'B' }],
  })
  // With `isStream` the parts also go to the window one by one. Index 1 is the second input, `b`.
  expect(JSON.stringify(window.pushes)).toContain('"message":{"index":1,"text":"B"}')
})
