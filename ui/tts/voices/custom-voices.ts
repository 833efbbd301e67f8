// The user's own voices. They are stored twice: in the settings, and in a manifest beside the recordings, which the
// host reads and which is part of backups. If the two differ, the manifest counts.
import { isEqual, partition } from 'es-toolkit'
import { compareStructural, computed, makeObservable, reaction } from 'mobx'
import { JobLimit } from '../../../base/job-limit'
import { textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import type { SettingStore } from '../../common/setting-store'
import {
  buildAssetId,
  normalizeVoiceCloneAssets,
  TTS_VOICE_CLONE_ASSETS_SETTING_KEY,
  type VoiceCloneAsset,
} from './voice-assets'

export type NewVoice = Pick<VoiceCloneAsset, 'name' | 'refText' | 'language' | 'gender' | 'sourceType'>

export class CustomVoices {
  readonly #host: Sivu
  readonly #settings: Pick<SettingStore, 'settings' | 'storeSetting'>
  /** Each job reads and writes both places, so jobs run one after another. */
  readonly #queue = new JobLimit(1)

  constructor(host: Sivu, settings: Pick<SettingStore, 'settings' | 'storeSetting'>) {
    this.#host = host
    this.#settings = settings
    makeObservable(this, { list: computed })
    reaction(
      () => this.#setting,
      () => void this.#reconcile(),
      { fireImmediately: true, equals: compareStructural },
    )
  }

  /** The custom voices, newest first. */
  get list(): VoiceCloneAsset[] {
    return normalizeVoiceCloneAssets(this.#setting)
  }

  /** Copies the recording and stores the voice. If that fails, the copy is deleted. */
  async add(sourcePath: string, facts: NewVoice): Promise<VoiceCloneAsset> {
    const id = buildAssetId()
    const { path: filePath, fileName } = await this.#host.file.importTTSVoiceAsset(sourcePath, id)
    const now = new Date().toISOString()
    const voice = { id, fileName, filePath, ...facts, createdAt: now, updatedAt: now }
    try {
      await this.save(voice)
      return voice
    } catch (error) {
      await this.#deleteRecording(fileName)
      throw error
    }
  }

  /** Adds a voice, or replaces the one with the same id. After a failure the list is unchanged. */
  save(voice: VoiceCloneAsset): Promise<void> {
    return this.#change((voices) => [voice, ...voices.filter(({ id }) => id !== voice.id)])
  }

  async delete(id: string) {
    let deleted: VoiceCloneAsset[] = []
    await this.#change((voices) => {
      const [gone, kept] = partition(voices, (voice) => voice.id === id)
      deleted = gone
      return kept
    })
    for (const { fileName } of deleted) await this.#deleteRecording(fileName)
  }

  get #setting(): unknown {
    return this.#settings.settings[TTS_VOICE_CLONE_ASSETS_SETTING_KEY]
  }

  #change(change: (voices: VoiceCloneAsset[]) => VoiceCloneAsset[]): Promise<void> {
    return this.#queue.run(async () => {
      const before = this.list
      const voices = normalizeVoiceCloneAssets(change(before))
      await this.#storeSetting(voices)
      try {
        await this.#host.file.writeTTSVoiceAssetsManifest(voices)
      } catch (error) {
        await this.#storeSetting(before)
        throw error
      }
    })
  }

  #reconcile(): Promise<void> {
    return this.#queue.run(async () => {
      try {
        const { file } = this.#host
        let stored = await file.readTTSVoiceAssetsManifest()
        if (!stored.length) {
          if (!this.list.length) return
          await file.writeTTSVoiceAssetsManifest(this.list)
          // The host corrects the paths of copied voices when it reads them.
          stored = await file.readTTSVoiceAssetsManifest()
        }
        const voices = normalizeVoiceCloneAssets(stored)
        const hasTimes = stored.every(({ createdAt, updatedAt }) => textOf(createdAt) && textOf(updatedAt))
        // Without stored times, each reading would set new ones.
        if (!hasTimes) await file.writeTTSVoiceAssetsManifest(voices)
        if (!isEqual(voices, this.list)) await this.#storeSetting(voices)
      } catch (error) {
        console.warn('The custom voices were not compared with their manifest:', error)
      }
    })
  }

  #storeSetting(voices: VoiceCloneAsset[]) {
    return this.#settings.storeSetting(TTS_VOICE_CLONE_ASSETS_SETTING_KEY, voices)
  }

  async #deleteRecording(fileName: string) {
    try {
      await this.#host.file.deleteTTSVoiceAsset(fileName)
    } catch (error) {
      console.warn('The recording of a custom voice was not deleted:', error)
    }
  }
}
