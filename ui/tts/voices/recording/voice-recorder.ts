// Records the user's own voice. A recording is accepted only when it is long enough for a plugin to clone the voice.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { messageOf } from '../../../../base/values'
import type { Sivu } from '../../../common/host'
import { storeMessage } from '../../../common/texts'
import { toast } from '../../../kit'
import { buildTempId } from '../voice-assets'
import { formatDurationLabel, MIN_AUDIO_DURATION_SECONDS, unreadableDuration } from './durations'

/**
 * An accepted recording. Its file belongs to the recorder, which deletes it on `reset` and thus
 * also on the next `start`, so `path` must not be relied on after that.
 */
export interface Take {
  recording: Blob
  /** The path of a temporary file. */
  path: string
  seconds: number
}

/**
 * A successful run passes through these in order and returns to 'idle'; a failure or a reset goes
 * back to 'idle' from any of them.
 */
type Status = 'idle' | 'opening' | 'recording' | 'checking'

const TICK_MS = 300
/** The browser's audio processing distorts a voice, and a cloned voice would sound like that. */
const UNTOUCHED_SOUND = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
const PREFERRED_TYPE = 'audio/webm;codecs=opus'

export class VoiceRecorder {
  status: Status = 'idle'
  elapsedSeconds = 0
  take: Take | undefined = undefined
  error = ''
  readonly #host: Pick<Sivu, 'file'>
  /** Aborted when the recording is discarded; later results of it are dropped. */
  #session = new AbortController()

  constructor(host: Pick<Sivu, 'file'>) {
    this.#host = host
    makeObservable(this, {
      status: observableRef,
      elapsedSeconds: observableRef,
      take: observableRef,
      error: observableRef,
    })
  }

  /**
   * Also true while a finished recording is being checked, so `start` can't discard it then;
   * `reset` can.
   */
  get isBusy(): boolean {
    return this.status !== 'idle'
  }

  /** Discards the previous recording and opens the microphone. Resolves when that has succeeded or failed. */
  start = async () => {
    if (this.isBusy) return
    this.reset()
    const { signal } = this.#session
    this.#show({ status: 'opening' })
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ audio: UNTOUCHED_SOUND })
      // The user may answer the permission prompt after a reset. The stream is then unwanted, and
      // its microphone must be switched off here because no recorder will do it.
      if (signal.aborted) release(stream)
      else this.#record(stream, signal)
    } catch (error) {
      if (signal.aborted) return
      const reason = storeMessage('sivu1465', '无法访问麦克风，请检查系统权限。')
      this.#show({ status: 'idle', error: [reason, messageOf(error)].filter(Boolean).join(' ') })
    }
  }

  /**
   * Looks up `#stopRecorder` at the time of the call, as each recording replaces it. Before the
   * first recording it does nothing.
   */
  stop = () => this.#stopRecorder()

  /** Releases the microphone and deletes the recording. */
  reset = () => {
    // Aborting stops a running recorder and makes a pending check delete its own file. An aborted
    // signal can't be used again, so the next recording needs a new controller.
    this.#session.abort()
    this.#session = new AbortController()
    if (this.take) this.#delete(this.take.path)
    this.#show({ status: 'idle', elapsedSeconds: 0, take: undefined, error: '' })
  }

  #stopRecorder = () => {}

  #record(stream: MediaStream, signal: AbortSignal) {
    const mimeType = MediaRecorder.isTypeSupported(PREFERRED_TYPE) ? PREFERRED_TYPE : 'audio/webm'
    const recorder = new MediaRecorder(stream, { mimeType })
    const chunks: Blob[] = []
    const startedAt = performance.now()
    // Counts whole seconds, so 14.9 seconds of recording give 14.
    const elapsed = () => Math.floor((performance.now() - startedAt) / 1000)
    const timer = setInterval(() => this.#show({ elapsedSeconds: elapsed() }), TICK_MS)
    // `MediaRecorder.stop` has nothing to stop once the recorder is inactive, so repeated calls
    // are ignored here.
    const stop = () => {
      if (recorder.state !== 'inactive') recorder.stop()
    }
    recorder.ondataavailable = ({ data }) => chunks.push(data)
    // Both ways of ending, by the user or by a reset, arrive here, so the timer and the microphone
    // are released in one place. Only a recording that wasn't discarded goes on to the check.
    recorder.onstop = () => {
      clearInterval(timer)
      release(stream)
      signal.removeEventListener('abort', stop)
      if (!signal.aborted) void this.#check(new Blob(chunks, { type: recorder.mimeType }), elapsed(), signal)
    }
    signal.addEventListener('abort', stop)
    this.#stopRecorder = stop
    recorder.start() // With a time slice the file would have no duration.
    this.#show({ status: 'recording' })
  }

  /**
   * Saves the recording to a temporary file, measures it, and then either publishes it as `take`
   * or deletes the file.
   */
  async #check(recording: Blob, elapsedSeconds: number, signal: AbortSignal) {
    this.#show({ status: 'checking', elapsedSeconds })
    let path = ''
    try {
      const bytes = new Uint8Array(await recording.arrayBuffer())
      const name = `${buildTempId('voice-clone-ref')}.${extensionOf(recording.type)}`
      path = (await this.#host.file.saveTempFile(bytes, name)).path
      // A failed measurement counts as 0, which leaves the elapsed time to decide.
      const measured = await this.#host.file.getAudioDuration(path).catch(() => 0)
      // The longer value wins: 14 elapsed and 15.2 measured seconds give 15.2, which is accepted.
      const seconds = Math.max(elapsedSeconds, Number.isFinite(measured) ? measured : 0)
      // The last wait is over here, so a reset during any of the steps above is noticed before the
      // state changes. The catch block then deletes the file without a message.
      signal.throwIfAborted()
      // Reached with 0 only when less than a second has elapsed and the measurement gave nothing.
      if (!seconds) throw unreadableDuration()
      if (seconds < MIN_AUDIO_DURATION_SECONDS) this.#refuse(seconds, path)
      else this.#show({ status: 'idle', elapsedSeconds: seconds, take: { recording, path, seconds } })
    } catch (error) {
      // `path` is still empty if saving failed, and then there is no file to delete.
      if (path) this.#delete(path)
      if (signal.aborted) return
      this.#show({ status: 'idle', error: messageOf(error) })
      toast.error(storeMessage('sivu943', '配置不完整'), error)
    }
  }

  /**
   * Doesn't throw, so the catch block of `#check` won't delete the file a second time.
   */
  #refuse(seconds: number, path: string) {
    this.#delete(path)
    const error = storeMessage('sivu2102', '录音时长为 {{duration}}，至少需要 {{seconds}} 秒，请继续录音。', {
      duration: formatDurationLabel(seconds),
      seconds: MIN_AUDIO_DURATION_SECONDS,
    })
    this.#show({ status: 'idle', error })
    toast.error(storeMessage('sivu2103', '录音时长不足'), error)
  }

  /**
   * Nobody waits for the deletion, and a failure is only logged, so it can't hold up a new
   * recording.
   */
  #delete(path: string) {
    this.#host.file
      .deleteFile(path)
      .catch((error) => console.warn('A temporary recording was not deleted:', error))
  }

  #show(changes: Partial<Pick<VoiceRecorder, 'status' | 'elapsedSeconds' | 'take' | 'error'>>) {
    // One action for all changes, so observers never see a new status beside an old take or error.
    runInAction(() => Object.assign(this, changes))
  }
}

function release(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop()
}

const extensions: [type: string, extension: string][] = [
  ['mp4', 'm4a'],
  ['mpeg', 'mp3'],
  ['wav', 'wav'],
]

/**
 * Searches within the type because it may carry codecs: 'audio/mp4;codecs=opus' gives 'm4a', and
 * 'audio/webm;codecs=opus' matches no entry and gives 'webm'.
 */
const extensionOf = (mimeType: string) => extensions.find(([type]) => mimeType.includes(type))?.[1] ?? 'webm'
