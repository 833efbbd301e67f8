// Plays one sound at a time, for all previews of voices and recordings.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { messageOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

export class PreviewPlayer {
  /** The key of the sound that is loading or playing. */
  playing: string | undefined
  #audio: HTMLAudioElement | undefined
  /** Aborted when another preview starts. */
  #current: AbortController | undefined
  readonly #host: Sivu

  constructor(host: Sivu) {
    this.#host = host
    makeObservable(this, { playing: observableRef })
  }

  /**
   * Plays the sound that `load` returns, as a recording or a file's path. Stops it when the same key is already
   * playing.
   */
  toggle = async (key: string, load: () => Promise<Blob | string> | Blob | string) => {
    const isStop = this.playing === key
    this.stop()
    if (isStop) return
    const current = new AbortController()
    const { signal } = current
    this.#current = current
    this.#setPlaying(key)
    try {
      const sound = await load()
      const recording = typeof sound === 'string' ? await this.#read(sound) : sound
      if (!signal.aborted) this.#play(recording, signal)
    } catch (error) {
      if (signal.aborted) return
      this.stop()
      toast.error(
        storeMessage('sivu949', '试听失败'),
        messageOf(error) || storeMessage('sivu1259', '生成语音时出现错误，请检查插件配置'),
      )
    }
  }

  /** Registers a player with its own controls: stops the current preview, and calls `onEnd` when another one starts. */
  claim = (key: string, onEnd: () => void) => {
    this.stop()
    this.#current = new AbortController()
    this.#current.signal.addEventListener('abort', onEnd)
    this.#setPlaying(key)
  }

  /** Stops the preview with the given key, or any preview without a key. A component calls this when it closes. */
  stop = (key = this.playing) => {
    if (!key || key !== this.playing) return
    this.#current?.abort()
    this.#audio?.pause()
    this.#audio = undefined
    this.#setPlaying(undefined)
  }

  #play(recording: Blob, signal: AbortSignal) {
    const address = URL.createObjectURL(recording)
    const audio = new Audio(address)
    this.#audio = audio
    signal.addEventListener('abort', () => URL.revokeObjectURL(address))
    audio.addEventListener('ended', () => this.stop(), { signal })
    audio.addEventListener(
      'error',
      () => {
        this.stop()
        toast.error(storeMessage('sivu947', '播放错误'), storeMessage('sivu1256', '音频文件损坏或格式不支持'))
      },
      { signal },
    )
    audio.play().catch(() => {
      if (!signal.aborted && !audio.error) this.stop() // The browser refused to start playback.
    })
  }

  /** Reads the whole file, since the page has no address for files outside the user's data. */
  async #read(path: string): Promise<Blob> {
    const bytes = path && (await this.#host.file.readFileUint8(path, true))
    if (!bytes) throw new Error(storeMessage('sivu1643', '试听音频文件不存在'))
    return new Blob([bytes as Uint8Array<ArrayBuffer>])
  }

  #setPlaying(key: string | undefined) {
    runInAction(() => {
      this.playing = key
    })
  }
}
