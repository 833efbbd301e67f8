// The draft of the speech page. It lives as long as the window, so that leaving the page doesn't lose the text.
import type { Text } from '@codemirror/state'
import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx'
import { describeError } from '../common/errors/describe-error'
import { buildUniqueName, nameKeyOf, sanitizeOutputFileName } from '../common/file-names'
import type { Sivu } from '../common/host'
import type { Stores } from '../common/inject'
import { storeMessage, type TextPair } from '../common/texts'
import { toast } from '../kit'
import {
  type AudioFormat,
  buildCachedSpeech,
  readCachedSpeech,
  TTS_CACHED_SETTING_KEY,
} from './cached-speech'
import { Dubbing } from './dubbing/dubbing'
import { isSpoken } from './dubbing/paragraphs'
import { TextDocument } from './editor/text-document'
import { TextSearch } from './editor/text-search'
import { getImportLoadingLabel, readTTSImportText } from './import/library-file'
import { readLocalTextFile } from './import/local-file'
import { RefusedFile } from './import/refused-file'
import { buildAutoTTSFileName, stripFileExtension } from './output-name'
import { SpeakerStore } from './speaker-store'
import { getSpeakerLabel, type SpeakerKey } from './speakers'
import { buildDubbingTask, buildSingleVoiceTask, joinParagraphs } from './task-config'

type Services = Pick<
  Stores,
  'pluginStore' | 'settingStore' | 'dataStore' | 'workspaceStore' | 'libraryExports'
>

export class SpeechStore {
  isDubbing = false
  fileFormat: AudioFormat = 'wav'
  /** Empty for the top of the library. */
  outputFolderId = ''
  /** The message to show while a file is being imported, or undefined. */
  importing: TextPair | undefined = undefined

  readonly document = new TextDocument()
  readonly search = new TextSearch(this.document)
  readonly speakers: SpeakerStore
  readonly dubbing: Dubbing

  /** Undefined until the user types a name. */
  private typedName: string | undefined = undefined
  /** The name of the last imported file. */
  private sourceName = ''
  /** The text into which the paragraphs were joined when dubbing was switched off. */
  #joinedText: Text | undefined
  #imports = 0
  readonly #host: Sivu
  readonly #services: Services

  constructor(host: Sivu, services: Services) {
    this.#host = host
    this.#services = services
    const cached = readCachedSpeech(services.settingStore.settings[TTS_CACHED_SETTING_KEY])
    this.fileFormat = cached.fileFormat ?? this.fileFormat
    this.speakers = new SpeakerStore({ host, ...services }, cached)
    this.dubbing = new Dubbing(this.speakers)
    makeAutoObservable(
      this,
      { document: false, search: false, speakers: false, dubbing: false, importing: observableRef },
      { autoBind: true },
    )
    reaction(
      () => services.workspaceStore.curWorkspace?.workspaceId,
      () => this.setOutputFolder(''),
    )
    // A text that is deleted in the editor takes its name with it, as one that is cleared does.
    reaction(
      () => !this.isDubbing && this.document.text.length === 0,
      (isEmpty) => {
        if (isEmpty) this.sourceName = ''
      },
    )
  }

  // The text

  switchMode(isDubbing: boolean) {
    const { document, dubbing } = this
    this.isDubbing = isDubbing
    this.speakers.player.stop()
    this.search.close()
    if (!isDubbing) {
      // With blank lines between them, paragraphs of several lines stay whole when dubbing is switched on again.
      document.replace(dubbing.paragraphs.map(({ text }) => text).join('\n\n'))
      this.#joinedText = document.text
      return
    }
    // The paragraphs are kept if the text is unchanged. Cutting it anew would split a paragraph of two lines and shift
    // the speakers of the others.
    if (!this.#joinedText?.eq(document.text)) dubbing.rebuild(document.text.toString())
    document.replace('')
  }

  clearText() {
    this.search.close()
    if (this.isDubbing) this.dubbing.importText('')
    else this.document.replace('')
    this.sourceName = ''
  }

  importLocalFile(file: File) {
    return this.#importText(file.name, ['sivu1677', '正在加载文件内容...'], () => readLocalTextFile(file))
  }

  async importLibraryFile(fileId: string) {
    const { dataStore, libraryExports } = this.#services
    const file = dataStore.getFileData(fileId)
    const label = file && getImportLoadingLabel(file)
    await this.#importText(file?.name ?? '', label ?? ['sivu1677', '正在加载文件内容...'], async () => {
      if (!file) throw new Error(storeMessage('sivu1460', '未找到拖拽的工作区文件。'))
      if (!label)
        throw new RefusedFile(
          storeMessage('sivu1241', '不支持的文件类型'),
          storeMessage('sivu1605', '仅支持文本文档、Markdown、PDF、EPUB、文档和已转录的视频文件。'),
        )
      return readTTSImportText({ host: this.#host, libraryExports }, file)
    })
  }

  /** Imports a text. If two imports overlap, only the later one counts. */
  async #importText(name: string, label: TextPair, read: () => Promise<string>) {
    const number = ++this.#imports
    const isNewest = () => number === this.#imports
    this.importing = label
    try {
      const text = await read()
      if (!isNewest()) return
      if (!text.trim()) throw new Error(storeMessage('sivu1247', '文件内容为空'))
      runInAction(() => this.#applyImportedText(text, name))
      const title = name || storeMessage('sivu106', '未命名')
      toast.success(
        storeMessage('sivu1245', '文件加载成功'),
        `${storeMessage('sivu1246', '已加载文件')}: ${title}`,
      )
    } catch (error) {
      if (!isNewest()) return
      console.warn('A text was not imported:', error)
      const title = error instanceof RefusedFile ? error.title : storeMessage('sivu1248', '文件读取失败')
      toast.error(title, describeError(error) || storeMessage('sivu1249', '无法读取选中的文件内容'))
    } finally {
      if (isNewest())
        runInAction(() => {
          this.importing = undefined
        })
    }
  }

  #applyImportedText(text: string, name: string) {
    this.search.close()
    if (this.isDubbing) this.dubbing.importText(text)
    else this.document.replace(text)
    this.sourceName = sanitizeOutputFileName(stripFileExtension(name))
    if (!sanitizeOutputFileName(this.typedName ?? '')) this.typedName = undefined
  }

  // The output

  get outputName(): string {
    return this.typedName ?? this.sourceName
  }

  setOutputName(name: string) {
    this.typedName = name
  }

  setOutputFolder(folderId: string) {
    this.outputFolderId = folderId
  }

  setFileFormat(format: AudioFormat) {
    this.fileFormat = format
  }

  /** Returns what is wrong with the speakers or the paragraphs, or "". */
  get problem(): string {
    const { isDubbing, dubbing, speakers } = this
    if (!isDubbing) return speakers.problemOf('speaker1')
    if (!dubbing.paragraphs.length) return ''
    const readers = dubbing.spokenBy
    if (!readers.size) return storeMessage('sivu1267', '请确保有配置完整的段落')
    for (const key of readers) {
      const problem = speakers.problemOf(key)
      if (problem)
        return storeMessage('sivu4200', '{{speaker}}：{{problem}}', {
          speaker: getSpeakerLabel(key),
          problem,
        })
    }
    return ''
  }

  get canGenerate(): boolean {
    const hasText = this.isDubbing ? this.dubbing.paragraphs.length > 0 : !this.document.isBlank
    return hasText && !this.importing && !this.problem
  }

  /** Queues a task. The page keeps its contents, so that the user can change a detail and generate again. */
  generate() {
    if (!this.canGenerate) return
    const { pluginStore, settingStore } = this.#services
    const { keys, configs, plugins } = this.speakers
    const { fileFormat, outputFolderId, isDubbing, dubbing, document } = this
    const text = isDubbing ? joinParagraphs(dubbing.paragraphs.filter(isSpoken)) : document.text.toString()
    const { typedName, sourceName } = this
    const output = {
      fileName: buildUniqueName(buildAutoTTSFileName({ typedName, sourceName, text }), this.#takenNames()),
      fileFormat,
      outputFolderId,
    }
    settingStore.updateSetting(TTS_CACHED_SETTING_KEY, buildCachedSpeech(keys, configs, fileFormat))
    pluginStore.createTTSTask(
      isDubbing
        ? buildDubbingTask(dubbing.paragraphs, keys, configs, output, plugins)
        : buildSingleVoiceTask(text, configs.speaker1, output, plugins),
    )
    toast.success(
      isDubbing ? storeMessage('sivu1268', '段落合成任务已创建') : storeMessage('sivu1262', '任务创建成功'),
      storeMessage('sivu1263', 'TTS 任务已添加到处理队列'),
    )
  }

  /** Returns the names of the recordings in the chosen folder, and of those that are still to come. */
  #takenNames(): Set<string> {
    const { dataStore, pluginStore } = this.#services
    const recordings = dataStore.originFileData.filter(
      ({ classify, folderId }) => classify === 'media' && (folderId || '') === this.outputFolderId,
    )
    const unfinished = pluginStore
      .getAllFileTaskStates()
      .filter(
        ({ taskType, status, config }) =>
          taskType === 'tts' && status !== 'completed' && config.outputFolderId === this.outputFolderId,
      )
    const names = [...recordings.map(({ name }) => name), ...unfinished.map(({ fileData }) => fileData.name)]
    return new Set(names.map((name) => nameKeyOf(name ?? '')))
  }

  removeSpeaker(key: SpeakerKey) {
    const successor = this.speakers.remove(key)
    if (successor) this.dubbing.reassign(key, successor)
  }
}
