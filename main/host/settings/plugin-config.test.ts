/*
 * Checks the encryption of the plugin options through the real file in the user data folder. Each
 * test starts with an empty folder, writes the file either through the module or directly, and
 * reads it back through the module.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { resolveUserDataPath } from '../paths'
import { decryptText, encryptText } from './encrypted-json'
import { readEncryptedPluginConfig, writeEncryptedPluginConfig } from './plugin-config'

const path = resolveUserDataPath('integration/config.json')
const folder = dirname(path)
beforeEach(() => {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
})

test('texts come back as they were', () => {
  // Padding fills even an empty text up to one block of 16 bytes, hence 32 digits.
  expect(encryptText('')).toMatch(/^[0-9a-f]{32}$/)
  for (const text of ['', '密钥 "key"', '\ufeffmark']) expect(decryptText(encryptText(text))).toBe(text)
})

test('the configuration is stored without a readable word, and read whole or by plugin', async () => {
  // Without a file, one plugin's options are an empty record; once a file exists, an unknown
  // plugin gives undefined.
  expect(await readEncryptedPluginConfig('Ytdlp')).toEqual({})
  const config = { APIServer: { apiKey: 'secret-key' } }
  await writeEncryptedPluginConfig(config)
  expect(readFileSync(path, 'latin1')).toMatch(/^[0-9a-f]+$/)
  expect(await readEncryptedPluginConfig()).toEqual(config)
  expect(await readEncryptedPluginConfig('APIServer')).toEqual({ apiKey: 'secret-key' })
  expect(await readEncryptedPluginConfig('Ytdlp')).toBeUndefined()

  writeFileSync(path, encryptText('null'))
  expect(await readEncryptedPluginConfig()).toEqual({})
})

const whole = encryptText(JSON.stringify({ APIServer: { apiKey: 'secret-key', more: 'x'.repeat(40) } }))

// Digit 40 belongs to byte 20, so the second block of 16 bytes decrypts to garbage that isn't
// UTF-8. The missing end leaves an odd number of digits, which is refused before decrypting.
test.each([
  ['a changed digit', `${whole.slice(0, 40)}${whole[40] === '0' ? '1' : '0'}${whole.slice(41)}`],
  ['a missing end', whole.slice(0, -1)],
  ['no JSON', encryptText('{"apiKey": secret-key')],
  ['plain text', '{"apiKey":"secret-key"}'],
])(
  'a damaged file (%s) counts as empty, stays out of the log, and is kept at the next save',
  async (_, damaged) => {
    const log = vi.spyOn(console, 'error').mockReturnValue()
    writeFileSync(path, damaged)
    expect(await readEncryptedPluginConfig()).toEqual({})
    expect(await readEncryptedPluginConfig('APIServer')).toEqual({})
    // The pattern admits a single word, the error's name, so no quoted piece of the file can slip
    // through.
    expect(log).toHaveBeenCalledWith('getPluginConfig error:', expect.stringMatching(/^\w+$/))

    await writeEncryptedPluginConfig({})
    const kept = readdirSync(folder).filter((name) => name.startsWith('config.json.damaged-'))
    expect(kept.map((name) => readFileSync(`${folder}/${name}`, 'utf8'))).toEqual([damaged])
  },
)
