/*
 * Checks that the settings and the manifest of custom voices stay in agreement. A helper builds
 * CustomVoices on an in-memory store and a fake disk, and the tests compare the list, the
 * manifest, the number of writes and the deleted recordings. Since the first comparison runs in
 * the background, tests that depend on it wait for its result.
 */
import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import type { StoredVoice } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { CustomVoices } from './custom-voices'

/**
 * Both times are set, so such a voice does not cause an extra write of the manifest.
 */
const voice = (id: string, updatedAt = '2026-01-01T00:00:00.000Z') => ({
  id,
  name: id,
  fileName: `${id}.wav`,
  filePath: `/voices/${id}.wav`,
  refText: '',
  sourceType: 'recorded' as const,
  createdAt: updatedAt,
  updatedAt,
})

/** Opens voices that are stored in the manifest and in the settings. */
function openVoices(inManifest: StoredVoice[], inSettings: unknown = []) {
  // With deep set to false, the voices stay plain objects, and a change is noticed when settings
  // is replaced as a whole.
  const store = observable({ settings: { ttsVoiceCloneAssets: inSettings } }, {}, { deep: false })
  const disk = { manifest: inManifest, isFull: false, writes: 0 }
  const { host, requests } = fakeHost({
    'file.readTTSVoiceAssetsManifest': () => disk.manifest,
    'file.writeTTSVoiceAssetsManifest': ({ assets }) => {
      // Throws before the manifest is replaced, so a failed write leaves the old content.
      if (disk.isFull) throw new Error('The disk is full')
      disk.manifest = assets
      disk.writes++
      return { path: '', count: assets.length }
    },
    'file.importTTSVoiceAsset': ({ fileName }) => ({
      path: `/voices/${fileName}.wav`,
      fileName: `${fileName}.wav`,
    }),
    'file.deleteTTSVoiceAsset': () => undefined,
  })
  const voices = new CustomVoices(host, {
    get settings() {
      return store.settings
    },
    storeSetting: async (key, value) => {
      runInAction(() => {
        store.settings = { ...store.settings, [key]: value }
      })
    },
  })
  // Collects the file names from the delete requests, in the order in which they were made.
  const deleted = () =>
    requests.flatMap(([name, file]) => (name === 'file.deleteTTSVoiceAsset' ? [file] : []))
  return { voices, disk, deleted, ids: () => voices.list.map(({ id }) => id) }
}

test('the manifest counts over the settings; an empty one is written from them', async () => {
  // The settings hold a voice that the manifest lacks, and it disappears. The later updatedAt puts
  // 'new' first.
  const { ids } = openVoices([voice('old'), voice('new', '2026-02-01T00:00:00.000Z')], [voice('stale')])
  await vi.waitFor(() => expect(ids()).toEqual(['new', 'old']))

  // The entry without a name or a file is dropped before the manifest is written.
  const { disk } = openVoices([], [voice('kept'), { id: 'nameless' }])
  await vi.waitFor(() => expect(disk.manifest).toEqual([voice('kept')]))
})

test('voices without times get them once', async () => {
  const { createdAt: _, updatedAt: __, ...timeless } = voice('a')
  const { disk, voices } = openVoices([timeless])
  await vi.waitFor(() => expect(voices.list).toEqual(disk.manifest))
  await voices.save(voice('b'))
  await voices.delete('b')
  // One write adds the missing times, one saves 'b' and one deletes it. The comparisons that
  // follow each change must not write again.
  expect(disk.writes).toBe(3)
})

test('changes that come together are all stored, and a deleted voice takes its recording along', async () => {
  const { voices, ids, disk, deleted } = openVoices([voice('a')], [voice('a')])
  // All three calls are made without waiting in between. If they did not queue, each would start
  // from the same list and the last would undo the others.
  await Promise.all([voices.save(voice('b')), voices.save({ ...voice('a'), name: 'A' }), voices.delete('b')])
  expect(ids()).toEqual(['a'])
  expect(disk.manifest).toMatchObject([{ id: 'a', name: 'A' }])
  expect(deleted()).toEqual(['b.wav'])
})

test('a voice that could not be saved appears nowhere and leaves no recording', async () => {
  const { voices, ids, disk, deleted } = openVoices([voice('a')], [voice('a')])
  // Set after opening, so that just the write for the new voice fails.
  disk.isFull = true
  const adding = voices.add('/tmp/take.wav', { name: 'Mine', refText: 'Hello', sourceType: 'recorded' })
  await expect(adding).rejects.toThrow('The disk is full')
  expect(ids()).toEqual(['a'])
  // The recording is copied before the voice is saved, so the failure has to remove that copy,
  // which is named after the generated id.
  expect(deleted()).toEqual([expect.stringMatching(/^voice-asset-\d+-[a-z\d]{6}\.wav$/)])
})
