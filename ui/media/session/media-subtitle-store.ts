// The sessions of the recordings that views have opened, and the only way to change what belongs to them.
import { reaction, runInAction } from 'mobx'
import { normalizeMediaSubtitleState, normalizeTranslateContentsMap } from '../../../base/subtitles/state'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import type { MediaSubtitleRenderProps, MediaSubtitleState } from '../../../base/subtitles/types'
import { toFileUrl } from '../../common/addresses'
import { customEvents, type EventName, type EventPayload, eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import type { DataPart, LibraryFileRecord } from '../../common/types'
import type { DataStore, TranslatesStore, WorkspaceSession, WorkspaceStore } from '../../library'
import { LiveTranscripts } from './live-transcripts'
import type { MediaJob, TaskSource } from './media-job'
import { type MediaLists, MediaSubtitleSession } from './media-subtitle-session'
import { SessionStorage } from './session-storage'
import { type SubtitleStyles, toStyles } from './subtitle-styles'

export interface MediaServices {
  host: Pick<Sivu, 'file'>
  pluginStore: TaskSource
  dataStore: Pick<DataStore, 'getFileData'>
  translatesStore: TranslatesStore
  workspaceStore: Pick<WorkspaceStore, 'curWorkspace' | 'getFullPath'>
}

export interface ListChange {
  /** The editor can undo it. After every other change the editor's undo steps start anew. */
  isEditorStep?: boolean
  /** The running job whose result this is. Without it a change is refused while a job runs. */
  job?: MediaJob
  /** Stored in the same write. */
  otherParts?: DataPart[]
}

/** A record, or the `fileId` of one. */
type FileOrId = LibraryFileRecord | string

interface OpenedFile {
  session: MediaSubtitleSession
  storage: SessionStorage
  dispose(): void
}

export class MediaSubtitleStore {
  readonly #services: MediaServices
  readonly #liveTranscripts = new LiveTranscripts()
  readonly #files = new Map<string, OpenedFile>()
  /** Whose recordings the sessions belong to. */
  #workspaceId: string | undefined

  constructor(services: MediaServices, session: Pick<WorkspaceSession, 'register'>) {
    this.#services = services
    session.register({
      flush: () => Promise.all(this.#all.map(({ storage }) => storage.settled())),
      leave: () => this.#cancelJobs(),
      reload: () => this.#reload(),
      hasJobs: () => this.#all.some(({ session }) => session.windowJob || session.runningExport),
      cancelJobs: () => this.#cancelJobs(),
    })
    this.#followEvents()
  }

  /** Null without a `fileId`. A record also brings the session a new name or path. */
  ensureSession(file: FileOrId): MediaSubtitleSession | null {
    return this.#open(file)?.session ?? null
  }

  getSession(fileId: string): MediaSubtitleSession | null {
    return this.#files.get(fileId)?.session ?? null
  }

  /** Reads what is stored beside the recording, once. The session's `status` tells whether that went well. */
  async hydrateFile(file: FileOrId): Promise<MediaSubtitleSession | null> {
    const opened = this.#open(file)
    if (!opened) return null
    const { session, storage } = opened
    if (session.file.path && session.status === 'new') await storage.load()
    else await storage.loading
    return session
  }

  /** Reads it again, after a failure or when something outside the window has changed it. */
  async reloadFile(fileId: string) {
    await this.#files.get(fileId)?.storage.load()
  }

  getRenderProps(fileId: string): MediaSubtitleRenderProps | null {
    return this.getSession(fileId)?.renderProps ?? null
  }

  /**
   * Changes cues, translations or both, in one write. All views show the change at once. Rejects when it could not be
   * stored: the lists are then back as they were, and the caller tells the user.
   */
  async changeLists(
    file: FileOrId,
    changes: Partial<MediaLists>,
    { isEditorStep = false, job, otherParts }: ListChange = {},
  ): Promise<void> {
    const opened = this.#open(file)
    if (!opened?.session.file.path) return
    const { session, storage } = opened
    if (session.status !== 'ready')
      throw new Error('The subtitles are not loaded', { cause: session.failure })
    session.requireNoJob(job)
    const lists = { ...session.lists, ...changes }
    runInAction(() => Object.assign(session, { lists, ...(!isEditorStep && { baseline: lists }) }))
    await storage.saveLists(otherParts)
  }

  persistTranscript = (file: FileOrId, transcript: MediaLists['transcript']) =>
    this.changeLists(file, { transcript })

  persistTranslates = (file: FileOrId, translates: MediaLists['translates']) =>
    this.changeLists(file, { translates })

  async persistArticleTranslates(file: FileOrId, articleTranslates: ReadonlyMap<string, unknown>) {
    const opened = this.#open(file)
    if (!opened?.session.file.path) return
    runInAction(() => Object.assign(opened.session, { articleTranslates }))
    await opened.storage.saveArticles()
  }

  /** Changes the given fields. */
  async persistSubtitleState(
    file: FileOrId,
    changes: Partial<MediaSubtitleState>,
  ): Promise<MediaSubtitleState> {
    const opened = this.#open(file)
    if (!opened?.session.file.path) return normalizeMediaSubtitleState(opened?.session.subtitleState)
    const subtitleState = normalizeMediaSubtitleState({ ...opened.session.subtitleState, ...changes })
    runInAction(() => Object.assign(opened.session, { subtitleState }))
    await opened.storage.saveState()
    return subtitleState
  }

  /** Cheap enough for every move of a slider: it shows at once, and the writes are joined. */
  async persistStyles(file: FileOrId, style: unknown, translationStyle: unknown): Promise<SubtitleStyles> {
    const styles = toStyles(style, translationStyle)
    const opened = this.#open(file)
    if (!opened?.session.file.path) return styles
    runInAction(() => Object.assign(opened.session, { styles }))
    await opened.storage.saveStyles()
    return styles
  }

  get #all(): OpenedFile[] {
    return [...this.#files.values()]
  }

  #open(fileOrId: FileOrId): OpenedFile | undefined {
    if (typeof fileOrId === 'string') {
      const fileId = fileOrId.trim()
      const record = this.#services.dataStore.getFileData(fileId)
      return this.#files.get(fileId) ?? (record && this.#open(record))
    }
    if (!fileOrId.fileId?.trim()) return undefined
    // Old records lack the workspace.
    const workspaceId = fileOrId.workspaceId ?? this.#services.workspaceStore.curWorkspace?.workspaceId
    const file: LibraryFileRecord = { ...fileOrId, workspaceId }
    const opened = this.#files.get(file.fileId)
    if (!opened) return this.#create(file)
    const { session } = opened
    const hasChanged = (field: keyof LibraryFileRecord) => session.file[field] !== file[field]
    const isMoved = hasChanged('path') || hasChanged('workspaceId')
    if (isMoved || hasChanged('name'))
      runInAction(() => Object.assign(session, { file, ...(isMoved && { status: 'new' }) }))
    return opened
  }

  #create(file: LibraryFileRecord): OpenedFile {
    const { host, pluginStore, translatesStore, workspaceStore } = this.#services
    const session = new MediaSubtitleSession(file, {
      tasks: pluginStore,
      liveTranscripts: this.#liveTranscripts.byTask,
      addressOf: ({ workspaceId = '', path }) => toFileUrl(workspaceStore.getFullPath(workspaceId, path)),
    })
    const storage = new SessionStorage(session, host, translatesStore)
    const dispose = reaction(
      () => session.renderProps,
      (props) =>
        storage.announce(customEvents.mediaSubtitleRenderPropsUpdated, { fileId: file.fileId, props }),
    )
    const opened = { session, storage, dispose }
    this.#files.set(file.fileId, opened)
    return opened
  }

  /** What other parts of the window have stored or found out. */
  #followEvents() {
    this.#follow(customEvents.mediaTranscriptUpdated, ({ session, storage }, { transcriptInfo }) => {
      session.windowJob?.cancel() // it works on cues that are gone
      storage.adoptLists({ transcript: normalizeTranscriptList(transcriptInfo) })
      void storage.load() // what was made from the old ones may be gone too
    })
    this.#follow(customEvents.mediaSubtitleTranslatesUpdated, ({ storage }, { translates }) =>
      storage.adoptLists({ translates: normalizeTranslateContentsMap(translates) }),
    )
    this.#follow(customEvents.mediaSubtitleStateUpdated, ({ storage }, { state }) =>
      storage.adoptState(normalizeMediaSubtitleState(state)),
    )
    this.#follow(customEvents.mediaSubtitleStyleUpdated, ({ storage }, { style, translationStyle }) =>
      storage.adoptStyles(toStyles(style, translationStyle)),
    )
    this.#follow(customEvents.mediaSubtitleRenderPropsUpdated, ({ session }, { props }) => {
      if (!props) return
      const { durationInSeconds, width, height } = props
      session.updateMedia({ durationInSeconds, width, height })
    })
  }

  #follow<Name extends EventName>(
    name: Name,
    handle: (opened: OpenedFile, payload: EventPayload<Name>) => void,
  ) {
    eventBus.on(name, (payload) => {
      const opened = this.#files.get((payload as { fileId: string }).fileId)
      if (opened && !opened.storage.isAnnouncing) handle(opened, payload)
    })
  }

  #cancelJobs() {
    for (const { session } of this.#all) {
      session.windowJob?.cancel()
      session.runningExport?.cancel()
    }
  }

  /** The workspace's lists have been loaded anew: another workspace is shown, or a sync has changed this one. */
  async #reload() {
    const workspaceId = this.#services.workspaceStore.curWorkspace?.workspaceId
    if (workspaceId !== this.#workspaceId) this.#endSessions()
    this.#workspaceId = workspaceId
    await Promise.all(this.#all.map(({ storage }) => storage.load()))
  }

  #endSessions() {
    for (const { dispose } of this.#all) dispose()
    this.#files.clear()
  }
}
