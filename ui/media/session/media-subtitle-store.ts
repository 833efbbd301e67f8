// Holds the sessions of the recordings that views have opened. All changes to a recording's transcript and subtitles go
// through this store.
import { reaction, runInAction, when } from 'mobx'
import { normalizeMediaSubtitleState, normalizeTranslateContentsMap } from '../../../base/subtitles/state'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import type { MediaSubtitleRenderProps, MediaSubtitleState } from '../../../base/subtitles/types'
import { toFileUrl } from '../../common/addresses'
import { customEvents, type EventName, type EventPayload, eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import type { DataPart, LibraryFileRecord } from '../../common/types'
import type { DataStore, TranslatesStore, WorkspaceSession, WorkspaceStore } from '../../library'
import { addStep, stepsBefore, stepsOf } from '../cues/edits/edit-steps'
import { LiveTranscripts } from './live-transcripts'
import type { MediaJob, TaskSource } from './media-job'
import { type MediaLists, MediaSubtitleSession } from './media-subtitle-session'
import { ReplacedTranscripts } from './replaced-transcripts'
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
  /** Whether the change was made in the editor, whose "Reset" takes it back. "Undo" takes back every change. */
  isEditorStep?: boolean
  /** The running job that produced the change. Without it a change is refused while a job runs. */
  job?: MediaJob
  /** Other parts to store in the same write. */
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
  readonly #replacedTranscripts = new ReplacedTranscripts()
  readonly #files = new Map<string, OpenedFile>()
  /** How many views show a recording, by its `fileId`. */
  readonly #views = new Map<string, number>()
  /** The workspace to which the open sessions belong. */
  #workspaceId: string | undefined

  constructor(services: MediaServices, session: Pick<WorkspaceSession, 'register'>) {
    this.#services = services
    session.register({
      flush: () => Promise.all(this.#all.map(({ storage }) => storage.settled())),
      leave: () => this.#cancelJobs(),
      reload: () => this.#reload(),
      hasJobs: () => this.#all.some(({ session }) => session.windowJob || session.runningExport),
      cancelJobs: () => this.#cancelJobs(),
      endWorkFor: (fileIds) => {
        for (const fileId of fileIds) this.getSession(fileId)?.windowJob?.cancel()
      },
    })
    this.#followEvents()
  }

  /** Returns null without a `fileId`. Passing a record also updates the session's name and path. */
  ensureSession(file: FileOrId): MediaSubtitleSession | null {
    return this.#open(file)?.session ?? null
  }

  getSession(fileId: string): MediaSubtitleSession | null {
    return this.#files.get(fileId)?.session ?? null
  }

  /** Loads the parts stored beside the recording, once. The session's `status` shows whether that succeeded. */
  async hydrateFile(file: FileOrId): Promise<MediaSubtitleSession | null> {
    const opened = this.#open(file)
    if (!opened) return null
    const { session, storage } = opened
    if (session.file.path && session.status === 'new') await storage.load()
    else await storage.loading
    return session
  }

  /**
   * Loads a recording for a view, and returns a function to call when the view closes. After the last view the session's
   * memory is freed.
   */
  addView(file: LibraryFileRecord): () => void {
    const { fileId } = file
    this.#views.set(fileId, (this.#views.get(fileId) ?? 0) + 1)
    void this.hydrateFile(file)
    return () => {
      const others = (this.#views.get(fileId) ?? 1) - 1
      if (others) this.#views.set(fileId, others)
      else {
        this.#views.delete(fileId)
        void this.#endUnusedSession(fileId)
      }
    }
  }

  /** Loads the recording's parts again, after a failure or when something outside the window has changed them. */
  async reloadFile(fileId: string) {
    await this.#files.get(fileId)?.storage.load()
  }

  /** Part of the store's public interface; only tests call it so far. */
  getRenderProps(fileId: string): MediaSubtitleRenderProps | null {
    return this.getSession(fileId)?.renderProps ?? null
  }

  /**
   * Changes cues, translations or both, in one write. All views show the change at once. If it can't be stored, the
   * previous lists are restored and the promise rejects, so the caller must report the failure.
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
    const steps = addStep(stepsOf(session), session.lists, lists)
    runInAction(() => Object.assign(session, { lists, steps, ...(!isEditorStep && { baseline: lists }) }))
    await storage.saveLists(otherParts)
  }

  /** Like `persistTranslates`, part of the store's public interface; only tests call it so far. */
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

  /** Changes the given fields of the subtitle state. */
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

  /** Shows the styles at once and combines the writes, so a slider may call it on every move. */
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
      replacedTranscripts: this.#replacedTranscripts.byFile,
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

  /** Updates open sessions with the changes that other parts of the window announce. */
  #followEvents() {
    this.#follow(customEvents.mediaTranscriptUpdated, ({ session, storage }, { transcriptInfo }) => {
      session.windowJob?.cancel() // The job works on cues that no longer exist.
      storage.adoptLists({ transcript: normalizeTranscriptList(transcriptInfo) })
      void storage.load() // Translations of the old transcript may have been deleted as well.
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

  /**
   * Runs after the workspace's lists were loaded again: another workspace was opened, or a sync has changed this one.
   */
  async #reload() {
    const workspaceId = this.#services.workspaceStore.curWorkspace?.workspaceId
    if (workspaceId !== this.#workspaceId) this.#endSessions()
    this.#workspaceId = workspaceId
    await Promise.all(this.#all.map(({ storage }) => storage.load()))
  }

  async #endUnusedSession(fileId: string) {
    const opened = this.#files.get(fileId)
    if (!opened) return
    const { session, storage, dispose } = opened
    // The recording may be opened again in the meantime, and closed with a new job or unsaved changes.
    do {
      await storage.loading
      await storage.settled()
      await when(() => !session.windowJob && !session.runningExport)
    } while (storage.isSaving)
    if (this.#views.has(fileId) || this.#files.get(fileId) !== opened) return
    // A job may have replaced the subtitles since the recording was closed, so undo must still be possible.
    const lists = stepsBefore(stepsOf(session), session.lists)
    if (lists.length)
      runInAction(() => this.#replacedTranscripts.byFile.set(fileId, { lists, successor: session.lists }))
    this.#files.delete(fileId)
    dispose()
  }

  #endSessions() {
    for (const { dispose } of this.#all) dispose()
    this.#files.clear()
    this.#replacedTranscripts.byFile.clear()
  }
}
