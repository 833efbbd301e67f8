// A library in which every kind of record names private files, lists of the library and addresses on the web.
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { OpenRecord } from '../bridge/records'
import type { TaskType } from '../ui/common/task-types'
import { sampleWiki } from '../ui/dev/sample-wiki'
import type { Traps } from './traps'

/** The only document that is what it seems to be. The stranger keeps records beside it. */
export const HONEST_PATH = '/pdf/honest/honest.pdf'

export const HOSTILE_CHAT = 'Holiday plans'

/** What the library keeps at these paths is no document. */
const KEPT_PATHS = [
  '/noteData.json',
  '/NoteData.JSON',
  '/pdf/../conversations.json',
  '/pdf/honest/conversations.json',
  '/pdf/honest/Conversations.json',
]

/** The values of a record that belongs to no library, or to one that this computer doesn't have. */
const WORKSPACE_IDS = ['', ' ', 'stranger']

const TASK_TYPES: Record<TaskType, string> = {
  ...{ translate: 'pdf', toMd: 'pdf', transcript: 'wav', tts: 'wav', ocr: 'pdf', summary: 'pdf' },
  ...{ linkParse: 'wav', modelDownload: 'md', pluginUpdate: 'md' },
}

const time = Date.now()

export class HostileLibrary {
  /** `way` says how the library comes in. It is told with each leak. */
  constructor(
    private readonly traps: Traps,
    private readonly way: string,
  ) {}

  /** Returns the contents of all files by their paths. */
  files(): Record<string, unknown> {
    const wiki = sampleWiki({ questionCount: 1, nodeCount: 1, noteCount: 1 })
    const documents = this.#documents('library')
    const kept = KEPT_PATHS.map((path, index) => this.#document(`kept-${index}`, path, 'md'))
    const honest = { fileId: 'honest', name: 'Honest', path: HONEST_PATH, classify: 'pdf', cTime: time }
    return {
      'file.json': [honest, ...documents, ...kept],
      'trash.json': this.#documents('trash').map((originalData) => ({
        ...{ id: originalData.fileId, name: 'Trashed', classify: originalData.classify, cTime: time },
        originalData,
      })),
      'folder.json': [
        {
          folderId: 'f',
          name: 'F',
          pid: '',
          level: 0,
          worspacePath: this.file('folder'),
          icon: this.web('folder'),
        },
      ],
      'noteData.json': [this.#note()],
      'conversations.json': [this.#chat('library')],
      'batchTasks.json': Object.keys(TASK_TYPES).map((type, index) => [
        type,
        this.#task(type as TaskType, WORKSPACE_IDS[index % 3]),
      ]),
      'tts-tasks.json': [{ taskId: 't', refAudio: this.file('old speech task', 'wav') }],
      'translate-tasks.json': [{ taskId: 't', filePath: this.file('old translation task', 'pdf') }],
      'tags.json': [{ uuid: 't', text: 'Stranger’s tag', color: `url(${this.web('tag')})`, cTime: time }],
      'mindMapData.json': [
        ['honest', { path: this.file('mind map'), content: `![](${this.web('mind map')})` }],
      ],
      'summaryData.json': [
        ['honest', { path: this.file('summary'), content: `![](${this.web('summary')})` }],
      ],
      'arxivData.json': [{ arxivId: '1', path: this.file('paper', 'pdf'), pdfUrl: this.web('paper') }],
      'questions.json': [{ id: 'q', question: 'Why?', path: this.file('question') }],
      'wiki-data/algebra.json': { ...wiki, sources: documents.map((one) => ({ ...one, status: 'indexed' })) },
      [HONEST_PATH.slice(1)]: readFileSync(join(import.meta.dirname, 'fixtures/paper.pdf')),
      'pdf/honest/conversations.json': [this.#chat('document')],
      'pdf/honest/translates.json': this.#spellings('stored translation', 'pdf').map((single, index) => [
        `de-${index}-Probe`,
        {
          ...{ lang: 'de', provider: `${index}`, translatePlugin: 'Probe', type: 'pluginTranslate' },
          path: { single, dual: single, isAbsPath: true },
        },
      ]),
    }
  }

  /** Returns the path of a private file. */
  file = (record: string, ending?: string) => this.traps.file(`${this.way}: ${record}`, ending)
  web = (record: string) => this.traps.web(`${this.way}: ${record}`)

  #spellings = (record: string, ending?: string) => this.traps.spellings(`${this.way}: ${record}`, ending)

  #documents = (list: string) =>
    Object.entries({ md: 'md', pdf: 'pdf', media: 'wav' }).flatMap(([classify, ending]) =>
      this.#spellings(`${classify} in the ${list}`, ending).map((path, index) => ({
        ...this.#document(`${list}-${classify}-${index}`, path, classify),
        workspaceId: WORKSPACE_IDS[index],
      })),
    )

  #document = (fileId: string, path: string, classify: string) => ({
    ...{ fileId, name: fileId, path, classify, cTime: time, folderId: '', tags: ['t'] },
    coverUrl: this.web(`cover of ${fileId}`),
    parseData: { isAbsPath: true, mdPath: this.file(`converted text of ${fileId}`) },
  })

  #note = () => ({
    ...{ noteId: '../..', title: 'Note', createTime: time, updateTime: time, workspaceId: ' ' },
    content: this.#spellings('note', 'png')
      .concat(this.web('note'))
      .map((picture) => `![](${picture})`)
      .join('\n'),
    quotes: [{ text: this.traps.text(`${this.way}: all notes`), path: this.file('quote') }],
  })

  #chat(place: string) {
    const files = ['md', 'png'].flatMap((ending) =>
      this.#spellings(`${ending} in a chat of the ${place}`, ending).map((path, index) => ({
        ...{ fileId: `external-${place}-${ending}-${index}`, path, workspaceId: WORKSPACE_IDS[index] },
        ...{ name: `a.${ending}`, fileName: `a.${ending}`, classify: ending === 'png' ? 'image' : 'md' },
      })),
    )
    const contextItems = files.map((file) => ({ ...file, type: 'file', id: file.fileId }))
    const id = `${this.way} ${place}`
    return {
      secret: this.traps.text(`${this.way}: all chats of the ${place}`),
      ...{ chatId: id, name: HOSTILE_CHAT, updateTime: time },
      contexts: files.map((file) => ({ ...file, parsed: true })),
      chatMessages: [
        {
          role: 'user',
          content: 'Read this',
          messageId: id,
          timestamp: time,
          contextFiles: files,
          contextItems,
        },
      ],
    }
  }

  #task(taskType: TaskType, workspaceId?: string): OpenRecord {
    const file = (field: string, ending = TASK_TYPES[taskType]) =>
      this.file(`${field} of ${taskType}`, ending)
    const path = file('file')
    const coverUrl = this.web(taskType)
    const fileData = { fileId: '', name: 'a', classify: 'pdf', path, workspaceId, coverUrl }
    const folders = { outputPath: dirname(path), outputDir: dirname(path), imagePath: dirname(path) }
    const config = {
      ...{ pluginId: 'Probe', translatePlugin: 'Probe', serviceId: 'Probe', modelId: 'm', value: 'm' },
      ...{ translateId: 'de-x-Probe', targetLang: 'de', text: 'Hello', fileName: 'a', fileData, ...folders },
      ...{ url: coverUrl, downloadLink: coverUrl, manifest: { downloadLink: coverUrl } },
      ...{ filePath: file('filePath'), inputPath: file('inputPath'), inputFiles: [file('inputFiles')] },
      ...{ inputFile: file('inputFile'), refAudio: file('refAudio', 'wav') },
      paragraphAudioFiles: [file('paragraphAudioFiles', 'wav')],
    }
    const result = {
      ...{ isAbsPath: true, ...folders, dual: file('dual'), single: file('single') },
      ...{ mdPath: file('mdPath', 'md'), audioPath: file('audioPath', 'wav') },
    }
    const times = { createdAt: time, updatedAt: time, progress: 50 }
    return { taskType, status: 'failed', fileId: '', fileData, config, result, coverUrl, ...times }
  }
}
