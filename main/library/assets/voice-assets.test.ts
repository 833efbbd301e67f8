import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { OpenRecord } from '../../../bridge/records'
import { resolveUserDataPath } from '../../host'
import { temporaryLibrary } from '../testing/fixtures'
import { voiceAssetRequests } from './voice-assets'

const place = temporaryLibrary()
const folder = () => resolveUserDataPath('SivuData/tts/voice-assets')
const {
  'file.saveTTSVoiceAsset': save,
  'file.importTTSVoiceAsset': importVoice,
  'file.readTTSVoiceAssetsManifest': readManifest,
  'file.writeTTSVoiceAssetsManifest': writeManifest,
} = voiceAssetRequests

test('recorded voices are stored under a name that is free of separators', async () => {
  expect((await save({ data: new Uint8Array([1]) })).fileName).toMatch(/^voice-\d+\.webm$/)
  expect(await save({ data: new Uint8Array([1]), fileName: '../me.webm' })).toEqual({
    path: join(folder(), '..-me.webm'),
    fileName: '..-me.webm',
  })
})

test.each([
  ['mine.mp3', undefined, 'mine.mp3'],
  ['mine.mp3', 'a/b', 'a-b.mp3'],
  ['mine', 'named', 'named.wav'],
])('the voice %j, named %j, becomes %j', async (source, name, fileName) => {
  const path = join(place.sources, source)
  writeFileSync(path, 'sound')
  const voice = await importVoice({ sourcePath: ` ${path} `, fileName: name })
  expect(voice).toEqual({ path: join(folder(), fileName), fileName })
  expect(readFileSync(voice.path, 'utf8')).toBe('sound')
})

test('the manifest is read as empty whatever is wrong with it', async () => {
  expect(await readManifest()).toEqual([])
  expect(await writeManifest({ assets: [{ id: 'a' }] })).toEqual({
    path: join(folder(), 'manifest.json'),
    count: 1,
  })
  expect(await readManifest()).toEqual([{ id: 'a' }])
  for (const text of ['[{', '{}']) {
    writeFileSync(join(folder(), 'manifest.json'), text)
    expect(await readManifest()).toEqual([])
  }
  expect(await writeManifest({ assets: 'none' as unknown as OpenRecord[] })).toMatchObject({ count: 0 })
})

test('a missing voice is told', async () => {
  await expect(importVoice({ sourcePath: '' })).rejects.toThrow('Source audio file not found')
})
