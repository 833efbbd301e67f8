/*
 * Checks how reference voices are saved, imported, listed and deleted, with real files in a
 * temporary library. The requests share one folder, which holds both the recordings and
 * manifest.json. The tests therefore look at how names are kept inside that folder, and at what
 * becomes of a manifest with damaged or foreign content.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { StoredVoice } from '../../../bridge/records'
import { resolveUserDataPath } from '../../host'
import { temporaryLibrary } from '../testing/fixtures'
import { voiceAssetRequests } from './voice-assets'

const place = temporaryLibrary()
/**
 * A function, so that the path is resolved when a test runs and not when the module loads.
 */
const folder = () => resolveUserDataPath('SivuData/tts/voice-assets')
const {
  'file.saveTTSVoiceAsset': save,
  'file.importTTSVoiceAsset': importVoice,
  'file.deleteTTSVoiceAsset': deleteVoice,
  'file.readTTSVoiceAssetsManifest': readManifest,
  'file.writeTTSVoiceAssetsManifest': writeManifest,
} = voiceAssetRequests

test('recorded voices are stored under a name that is free of separators', async () => {
  // Without a name, the voice gets one from the current time.
  expect((await save({ data: new Uint8Array([1]) })).fileName).toMatch(/^voice-\d+\.webm$/)
  expect(await save({ data: new Uint8Array([1]), fileName: '../me.webm' })).toEqual({
    path: join(folder(), '..-me.webm'),
    fileName: '..-me.webm',
  })
})

// Each row has the source file, the wished name and the stored name. The extension comes from the
// source, so "a/b" becomes a-b.mp3, and a source without one gets .wav.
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
  // The first text is broken JSON, the second is valid JSON but no list.
  for (const text of ['[{', '{}']) {
    writeFileSync(join(folder(), 'manifest.json'), text)
    expect(await readManifest()).toEqual([])
  }
  expect(await writeManifest({ assets: 'none' as unknown as StoredVoice[] })).toMatchObject({ count: 0 })
})

test('a voice that came from another computer is found in the folder of voices, and only there deleted', async () => {
  const { path, fileName } = await save({ data: new Uint8Array([1]), fileName: 'me.wav' })
  const outside = join(place.sources, 'mine.mp3')
  writeFileSync(outside, 'sound')
  // The first voice has its recording in the folder, the second has a name that leads out of it,
  // and the third has no recording anywhere.
  const stored = [
    { id: 'a', fileName, filePath: '/home/other/me.wav' },
    { id: 'b', fileName: '../../../mine.mp3', filePath: outside },
    { id: 'c', fileName: 'missing.wav', filePath: '/home/other/missing.wav' },
  ]
  await writeManifest({ assets: stored })
  // The second voice loses its path although that file exists. The third gets the path where its
  // recording would lie.
  expect(await readManifest()).toEqual([
    { ...stored[0], filePath: path },
    { ...stored[1], filePath: undefined },
    { ...stored[2], filePath: join(folder(), 'missing.wav') },
  ])

  await deleteVoice(fileName)
  expect(existsSync(path)).toBe(false)
  // The error comes before the removal, so a name that leads elsewhere deletes nothing.
  await expect(deleteVoice('../../../mine.mp3')).rejects.toThrow('is no name')
  // The manifest lies among the voices, but must not be deleted as one.
  await expect(deleteVoice('manifest.json')).rejects.toThrow('is no voice')
})

test('a missing voice is told', async () => {
  await expect(importVoice({ sourcePath: '' })).rejects.toThrow('Source audio file not found')
})
