// The state of the dialog for a new custom voice: from a recording, an audio file or a description.
import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import { restoreError } from '../../../../base/errors/coded-error'
import { messageOf, textOf } from '../../../../base/values'
import { describeError } from '../../../common/errors/describe-error'
import type { Sivu } from '../../../common/host'
import { storeMessage } from '../../../common/texts'
import { toast } from '../../../kit'
import type { TranscriptTaskConfig } from '../../../plugins'
import type { CustomVoices, NewVoice } from '../custom-voices'
import { requireDuration, TooShortError, unreadableDuration } from '../recording/durations'
import { getVoiceCloneAssetReferenceSample } from '../recording/reading-samples'
import { VoiceRecorder } from '../recording/voice-recorder'
import { installedModelOf, SpeechModels } from '../speech-models'
import { buildTempId, type VoiceCloneAsset } from '../voice-assets'
import { getVoiceDesignPresetPrompt } from './preset-descriptions'
import { getTranscriptText } from './transcript-text'

/**
 * The first two modes need existing audio, while design has the audio generated from the text and
 * the description.
 */
export type VoiceMode = 'record' | 'import' | 'design'

export const VOICE_DESIGN_PLUGIN_ID = 'Qwen3TTS'
const DESIGN_SAMPLE_RATE = 24_000
const AUDIO_EXTENSIONS = ['mp3', 'wav', 'm4a', 'aac', 'ogg', 'webm', 'flac']

interface AudioFile {
  path: string
  name: string
  /** The name of the file with its extension. */
  fileName: string
  /** The duration in seconds, or 0 when it could not be measured. */
  seconds: number
  /** The bytes are kept for the preview, since the page has no address for files outside the library. */
  recording: Blob
}

interface DraftServices {
  host: Sivu
  customVoices: CustomVoices
  /** The interface language. */
  locale: string
  isDesignInstalled(): boolean
}

/** The running job of a draft. Only one runs at a time. */
interface DraftJob {
  kind: 'extraction' | 'saving'
  /** Absent for jobs that are too short to cancel. */
  cancel?(): void
}

export class VoiceDraft {
  /**
   * The mode also selects which entry of texts is shown, checked and saved.
   */
  mode: VoiceMode = 'record'
  name = ''
  language: string
  gender = ''
  /**
   * Each mode keeps its own text, so switching between modes loses nothing that was typed.
   */
  texts: Record<VoiceMode, string> = { record: '', import: '', design: '' }
  file: AudioFile | undefined = undefined
  fileError = ''
  description = ''
  presetId = ''
  job: DraftJob | undefined = undefined
  readonly recorder: VoiceRecorder
  readonly designModels = new SpeechModels('voice-design')
  private chosenModelId = ''
  readonly #services: DraftServices

  constructor(services: DraftServices, language: string) {
    this.#services = services
    this.language = language
    this.recorder = new VoiceRecorder(services.host)
    // Starting with the sample of the same language is what lets setLanguage recognise an unedited
    // text later.
    this.texts.design = getVoiceCloneAssetReferenceSample(language)
    // Fields marked observableRef are tracked by identity, so they must be replaced and not
    // changed in place. For job this also keeps the comparison in #end working, because a deeply
    // observable field would hold a converted copy of the object. With autoBind, methods can be
    // passed on as callbacks.
    makeAutoObservable(
      this,
      { recorder: false, designModels: false, file: observableRef, texts: observableRef, job: observableRef },
      { autoBind: true },
    )
  }

  /** The text that is spoken in the recording, or that a designed voice shall read. */
  get text(): string {
    return this.texts[this.mode]
  }

  get hasSource(): boolean {
    return this.mode === 'record' ? Boolean(this.recorder.take) : Boolean(this.file)
  }

  get isBusy(): boolean {
    return Boolean(this.job) || this.recorder.isBusy
  }

  /**
   * Gives an empty id while the models are not known, and #design then stops before it calls the
   * plugin.
   */
  get designModelId(): string {
    const models = this.designModels.get(VOICE_DESIGN_PLUGIN_ID)
    return models ? installedModelOf(models, this.chosenModelId) : ''
  }

  setMode(mode: VoiceMode) {
    this.mode = mode
  }

  setName(name: string) {
    this.name = name
  }

  setGender(gender: string) {
    this.gender = gender
  }

  /** Changes the language. The sample text changes with it, unless the user has edited it. */
  setLanguage(language: string) {
    // This must be compared before the language is replaced. From 'en' to 'ja', a text equal to
    // the 'en' sample becomes the 'ja' sample, whereas 'Mine' stays. A blank text counts as
    // unedited and is filled again.
    const isUntouched = this.texts.design === getVoiceCloneAssetReferenceSample(this.language)
    this.language = language
    if (isUntouched || !this.texts.design.trim())
      this.texts = { ...this.texts, design: getVoiceCloneAssetReferenceSample(language) }
  }

  setText(text: string) {
    // Builds a new object because texts is observed by reference, so writing into the old one
    // would not update the dialog.
    this.texts = { ...this.texts, [this.mode]: text }
  }

  setDescription(description: string) {
    this.description = description
  }

  /**
   * Overwrites whatever description was there. The prompt is taken in the language chosen at this
   * moment, and a later change of language does not translate it.
   */
  choosePreset(id: string) {
    this.presetId = id
    this.description = getVoiceDesignPresetPrompt(id, this.language)
  }

  chooseDesignModel(id: string) {
    this.chosenModelId = id
  }

  startRecording() {
    // A blank name gets a default here, so that a finished recording is not refused by save for
    // lack of a name.
    if (!this.name.trim()) this.name = storeMessage('sivu1464', '我的录音')
    return this.recorder.start()
  }

  async pickFile() {
    const { host } = this.#services
    const filters = [{ name: storeMessage('sivu4542', '音频文件'), extensions: AUDIO_EXTENSIONS }]
    const picked = await host.openDialog('showOpenDialogSync', { properties: ['openFile'], filters })
    // The answer may be a single file, a list or nothing. Wrapping and flattening reduces these to
    // one first entry, which is undefined when nothing was chosen.
    const [chosen] = [picked].flat()
    if (!chosen) return
    const { path } = chosen
    await host.file.rememberOutsideFiles([path])
    const bytes = (await host.file.readFileUint8(path, true)) as Uint8Array<ArrayBuffer> | null
    // A failed measurement becomes 0, which #checkFile reports as an unreadable duration.
    const seconds = await host.file.getAudioDuration(path).catch(() => 0)
    // Splits at both kinds of slash, so Windows paths work too. '/outside/A take.mp3' gives the
    // file name 'A take.mp3' and the name 'A take', since just the last extension is cut off.
    const fileName = path.split(/[\\/]/).at(-1) ?? ''
    const name = fileName.replace(/\.[^.]*$/, '')
    // The awaits above have left the original action, so the fields are set in a new one and
    // change together. The name typed before is replaced, and the import text is cleared because
    // it belonged to the previous file.
    runInAction(() => {
      this.file = { path, name, fileName, seconds, recording: new Blob(bytes ? [bytes] : []) }
      this.name = name
      this.texts = { ...this.texts, import: '' }
      this.fileError = ''
    })
    // The check comes after the file is stored, so a file that is too short remains visible
    // together with its error.
    this.#checkFile(seconds)
  }

  /** Transcribes the recording into the reference text. */
  async extractText(config: TranscriptTaskConfig, pluginLabel: string) {
    const { host } = this.#services
    // The same id names the output file and is sent with cancelProcess, which is how the plugin
    // can tell which job to stop.
    const uuid = buildTempId('voice-clone-transcript')
    const { serviceId, maxLength } = config
    const stopPlugin = () =>
      host.plugin.exec(serviceId, 'cancelProcess', { processId: uuid, uuid, needAgent: false })
    const failureTitle = storeMessage('sivu1638', '提取参考文本失败')
    // The mode is remembered now, so the text lands in the tab where extraction began even if the
    // user switches tabs meanwhile.
    const { mode } = this
    await this.#run('extraction', failureTitle, stopPlugin, async (signal) => {
      // A missing or short source throws inside the job, so #run shows it as a notice. The try
      // block starts after the conversion because before that there is no WAV to delete.
      const wav = await host.file.audioFileToWav(this.#requireSource().path)
      try {
        const outputDir = await host.file.getTempDir()
        // If the user cancelled during the conversion, the plugin is never started.
        signal.throwIfAborted()
        const reply = await host.plugin.exec(serviceId, 'transcript', {
          ...config,
          inputFile: wav,
          outputDir,
          outputFormats: ['json', 'txt'],
          outputFileName: uuid,
          uuid,
          autoDetect: maxLength === 0,
          needAgent: false,
        })
        // A reply that arrives after cancelling is dropped here, before it can overwrite the text.
        signal.throwIfAborted()
        if (!reply.success) throw restoreError(reply.error, 'transcriptionFailed')
        const text = getTranscriptText(reply.data)
        if (!text) {
          const reason = '未提取到可用文本，请检查音频内容或更换转录服务后重试。'
          throw new Error(storeMessage('sivu1636', reason))
        }
        runInAction(() => {
          this.texts = { ...this.texts, [mode]: text }
        })
        toast.success(storeMessage('sivu1637', '参考文本已提取'), pluginLabel)
      } finally {
        // Runs after success, failure and cancellation alike. When cancelled, the WAV is kept
        // until the plugin call has settled.
        this.#delete(wav)
      }
    })
  }

  /**
   * Saves the voice and returns it. Returns undefined when something is missing, when saving fails, which is shown in a
   * notice, or when it is cancelled.
   */
  async save(): Promise<VoiceCloneAsset | undefined> {
    // Checked before a job begins, so an incomplete form gives a notice without making the draft
    // busy.
    const missing = this.#missingPart()
    if (missing) {
      toast.error(...missing)
      return undefined
    }
    const { host } = this.#services
    const signalId = buildTempId('voice-design')
    // Uses the signalId that #design passes to ttsGenerate, so the cancellation refers to that
    // request.
    const stopPlugin = () => host.plugin.ttsCancel(VOICE_DESIGN_PLUGIN_ID, signalId)
    const failureTitle = storeMessage('sivu1472', '保存参考音频失败')
    const isDesign = this.mode === 'design'
    // Just a design job gets a stopPlugin and thus a cancel function. Saving a recording or an
    // imported file runs to its end.
    return this.#run('saving', failureTitle, isDesign ? stopPlugin : undefined, async (signal) => {
      const source = isDesign ? await this.#design(signalId, signal) : await this.#copySource()
      try {
        // Stands inside the try block so that generated audio which arrives after cancelling is
        // still deleted below.
        signal.throwIfAborted()
        const voice = await this.#services.customVoices.add(source.path, this.#facts())
        toast.success(storeMessage('sivu1471', '参考音频已保存'), voice.name)
        return voice
      } finally {
        // An imported file is the user's own original and must stay. A converted recording or
        // generated audio is no longer needed, because add has made its own copy.
        if (source.isTemporary) this.#delete(source.path)
      }
    })
  }

  /** Cancels the running job, releases the microphone and deletes temporary files. */
  dispose() {
    this.designModels.dispose()
    // A job without cancel is left to finish on its own.
    this.job?.cancel?.()
    this.recorder.reset()
  }

  /**
   * Trims the name and the text, and leaves gender out when it is empty. A designed voice is
   * stored as 'imported', since anything but a recording gets that type.
   */
  #facts(): NewVoice {
    const { name, text, language, gender, mode } = this
    return {
      name: name.trim(),
      refText: text.trim(),
      language,
      ...(gender && { gender }),
      sourceType: mode === 'record' ? 'recorded' : 'imported',
    }
  }

  /**
   * Returns the arguments for one error notice, or undefined when the draft is complete. The order
   * is name, text, then description or audio, so the user is told about the first gap alone.
   */
  #missingPart(): [title: string, reason?: string] | undefined {
    if (!this.name.trim()) return [storeMessage('sivu1466', '请填写名称')]
    if (!this.text.trim())
      return this.mode === 'design'
        ? [
            storeMessage('sivu1546', '请填写合成文本'),
            storeMessage('sivu1547', '这段文本会用于生成自定义音色参考音频。'),
          ]
        : [
            storeMessage('sivu1467', '请填写参考文本'),
            storeMessage('sivu1468', '参考文本用于帮助音色克隆插件理解你的录音内容。'),
          ]
    if (this.mode === 'design')
      return this.description.trim() ? undefined : [storeMessage('sivu1544', '请填写音色描述。')]
    if (!this.hasSource) return [this.#noSource()]
    // Reuses the checks of #requireSource and turns its exception into a notice. Falling out of
    // the block returns undefined, which means that nothing is missing.
    try {
      this.#requireSource()
    } catch (error) {
      return [titleOf(error, storeMessage('sivu943', '配置不完整')), messageOf(error)]
    }
  }

  #noSource = () =>
    this.mode === 'import'
      ? storeMessage('sivu1469', '未选择音频文件')
      : storeMessage('sivu1470', '请先完成录音')

  /** Returns the recording or the imported file. Throws when it is missing or too short. */
  #requireSource(): { path: string } {
    const source = this.mode === 'import' ? this.file : this.recorder.take
    if (!source) throw new Error(this.#noSource())
    // Zero means that the duration could not be measured, so it must be caught before
    // requireDuration, which would otherwise treat it as a very short take.
    if (!source.seconds) throw unreadableDuration()
    requireDuration(source.seconds)
    return source
  }

  /**
   * Warns right after picking and keeps the message in fileError. It does not remove the file;
   * #requireSource refuses it again when it is to be used.
   */
  #checkFile(seconds: number) {
    try {
      if (!seconds) throw unreadableDuration()
      requireDuration(seconds)
    } catch (error) {
      runInAction(() => {
        this.fileError = messageOf(error)
      })
      toast.error(titleOf(error, storeMessage('sivu2105', '无法读取音频时长')), error)
    }
  }

  /** Returns the path of the audio to store. A recording is first converted to WAV, which all plugins can read. */
  async #copySource() {
    const { path } = this.#requireSource()
    if (this.mode === 'import') return { path, isTemporary: false }
    return { path: await this.#services.host.file.audioFileToWav(path), isTemporary: true }
  }

  /**
   * Has the plugin speak the text in the described voice and returns the path of the generated
   * file, marked as temporary so that save deletes it.
   */
  async #design(signalId: string, signal: AbortSignal) {
    const { host, locale, isDesignInstalled } = this.#services
    if (!isDesignInstalled())
      throw new Error(storeMessage('sivu1540', '未安装 Qwen3TTS 插件，无法使用音色设计。'))
    if (!this.designModelId) throw new Error(storeMessage('sivu1543', '请选择音色设计模型。'))
    const reply = await host.plugin.ttsGenerate(VOICE_DESIGN_PLUGIN_ID, {
      text: this.text.trim(),
      voiceDesignInstruct: this.description.trim(),
      modelId: this.designModelId,
      modeType: 'voice-design',
      signalId,
      fileName: signalId,
      fileFormat: 'wav',
      sampleRate: DESIGN_SAMPLE_RATE,
      useCache: false,
      language: locale === 'en' ? 'en-US' : 'zh-CN',
    })
    // A successful reply is returned even after cancelling, because save needs the path to delete
    // the file. An unsuccessful one is first checked for cancellation, so that a stopped request
    // is not reported as a failure.
    if (reply.success && reply.data) return { path: reply.data, isTemporary: true }
    signal.throwIfAborted()
    const reason = reply.success ? '' : textOf(reply.error)
    throw new Error(reason || storeMessage('sivu1545', '音色设计生成失败。'))
  }

  /**
   * Runs one job at a time. With `stopPlugin` the user can cancel it at once, without waiting for the plugin, and its
   * late result is dropped.
   */
  async #run<T>(
    kind: DraftJob['kind'],
    failureTitle: string,
    stopPlugin: (() => Promise<unknown>) | undefined,
    work: (signal: AbortSignal) => Promise<T>,
  ): Promise<T | undefined> {
    // No await lies between this check and setting the job, so two quick clicks cannot both get
    // through. The second call returns undefined without a notice.
    if (this.job) return undefined
    const controller = new AbortController()
    const { signal } = controller
    const job: DraftJob = {
      kind,
      ...(stopPlugin && {
        // Aborting comes first, so that whatever the work throws later is recognised as cancelled.
        // The job then ends at once and a new one can start while the plugin is still stopping. If
        // stopping fails, that is just logged.
        cancel: () => {
          controller.abort()
          this.#end(job)
          stopPlugin().catch((error) => console.warn('The plugin was not told to stop:', error))
        },
      }),
    }
    runInAction(() => {
      this.job = job
    })
    try {
      // The await is needed here: returning the bare promise would let its rejection bypass the
      // catch block and end the job too early.
      return await work(signal)
    } catch (error) {
      // After cancelling, errors stay silent, as the user already knows why there is no result.
      if (!signal.aborted)
        toast.error(
          titleOf(error, failureTitle),
          describeError(error) || storeMessage('sivu1265', '请稍后重试'),
        )
      return undefined
    } finally {
      this.#end(job)
    }
  }

  #end(job: DraftJob) {
    // A cancelled job reaches this a second time when its work finally settles. By then another
    // job may be running, and that one must not be cleared.
    if (this.job !== job) return
    runInAction(() => {
      this.job = undefined
    })
  }

  /**
   * Not awaited, so that cleaning up neither delays a result nor turns a success into a failure.
   */
  #delete(path: string) {
    this.#services.host.file
      .deleteFile(path)
      .catch((error) => console.warn('A temporary recording was not deleted:', error))
  }
}

/**
 * A duration that is too short gets its own title wherever the error surfaces; other errors keep
 * the title of the calling step.
 */
const titleOf = (error: unknown, otherwise: string): string =>
  error instanceof TooShortError ? storeMessage('sivu2104', '音频时长不足') : otherwise
