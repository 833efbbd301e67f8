// The transcript and subtitles of one recording. Player, panels and editors read them from here and change them through
// `MediaSubtitleStore`, so that all of them show the same, and an export includes the last edit.
import { isEqual } from 'es-toolkit'
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import { buildMediaSubtitleCuesFromTranscriptItems } from '../../../base/subtitles/cues'
import { isAudioMediaFile } from '../../../base/subtitles/media-files'
import { DEFAULT_MEDIA_SUBTITLE_STATE } from '../../../base/subtitles/state'
import type {
  MediaSubtitleRenderProps,
  MediaSubtitleState,
  SubtitleCue,
  TranscriptItem,
  TranslationMap,
} from '../../../base/subtitles/types'
import type { FileTaskState } from '../../common/task-types'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { findTranscription, type MediaJob, type RunningExport, type TaskSource, toJob } from './media-job'
import { type SubtitleStyles, toStyles } from './subtitle-styles'

/**
 * The transcript and its translations. Lists, items and maps are never changed in place, since views and undo steps
 * share them.
 */
export interface MediaLists {
  readonly transcript: readonly TranscriptItem[]
  /** Each translation has a text for each cue, at the same index. */
  readonly translates: TranslationMap
}

export interface ReplacedTranscript {
  /** From the oldest to the newest, since a recording can be transcribed several times until the result is good. */
  lists: readonly MediaLists[]
  /** What has taken their place. */
  successor: MediaLists
}

/** The texts that a running translation has returned so far, by the index of their cue. */
export interface LiveTranslation {
  readonly translateId: string
  readonly texts: ReadonlyMap<number, string>
}

/** The facts that the player reads from the recording. */
export interface MediaFacts {
  durationInSeconds: number
  width: number
  height: number
}

export interface SessionContext {
  tasks: TaskSource
  /** The recognised cues, by the `batchId` of the transcription. */
  liveTranscripts: ReadonlyMap<string, readonly TranscriptItem[]>
  /** What was replaced while a recording was not open, or before it was closed, by its `fileId`. */
  replacedTranscripts: ReadonlyMap<string, ReplacedTranscript>
  /** Returns the `file:` address of a document. */
  addressOf(file: LibraryFileRecord): string
}

const EMPTY_LISTS: MediaLists = { transcript: [], translates: new Map() }

export const DEFAULT_VIDEO_DIMENSIONS = { width: 1280, height: 720 }

export class MediaSubtitleSession {
  file: LibraryFileRecord
  /**
   * "failed" means that the transcript or its translations cannot be read, so nothing can be changed. `failure` holds
   * the reason.
   */
  status: 'new' | 'loading' | 'ready' | 'failed' = 'new'
  failure: Error | undefined = undefined

  /** The lists as shown: stored, or about to be stored. */
  lists: MediaLists = EMPTY_LISTS
  /**
   * The lists after the last change from outside the editor: loading, a job, another view. The editor's "Reset" returns
   * to them.
   */
  baseline: MediaLists = EMPTY_LISTS
  /** The lists that can be undone or redone, with the present ones. Lists from elsewhere are missing here. */
  steps: readonly MediaLists[] = []
  /** Translations of the transcript as one text, by `translateId`. */
  articleTranslates: ReadonlyMap<string, unknown> = new Map()
  subtitleState: MediaSubtitleState = DEFAULT_MEDIA_SUBTITLE_STATE
  styles: SubtitleStyles = toStyles(null, null)

  liveTranslation: LiveTranslation | undefined = undefined
  media: Partial<MediaFacts> = {}
  runningExport: RunningExport | undefined = undefined
  /** The job that `runJob` runs. Views read `job`, which includes transcriptions. */
  windowJob: MediaJob | undefined = undefined

  readonly #context: SessionContext

  constructor(file: LibraryFileRecord, context: SessionContext) {
    this.file = file
    this.#context = context
    makeObservable(this, {
      file: observableRef,
      status: observableRef,
      failure: observableRef,
      lists: observableRef,
      baseline: observableRef,
      steps: observableRef,
      articleTranslates: observableRef,
      subtitleState: observableRef,
      styles: observableRef,
      liveTranslation: observableRef,
      media: observableRef,
      runningExport: observableRef,
      windowJob: observableRef,
      replacedLists: computed,
      transcription: computed,
      job: computed,
      shownLists: computed,
      cues: computed,
      storedCues: computed,
      renderProps: computed,
    })
  }

  get fileId(): string {
    return this.file.fileId
  }

  get transcript(): MediaLists['transcript'] {
    return this.lists.transcript
  }

  get translates(): TranslationMap {
    return this.lists.translates
  }

  /** What was replaced before the recording was opened, unless its lists have been changed since by others. */
  get replacedLists(): readonly MediaLists[] {
    const replaced = this.#context.replacedTranscripts.get(this.fileId)
    return replaced && isEqual(replaced.successor, this.baseline) ? replaced.lists : []
  }

  get transcription(): FileTaskState | undefined {
    return findTranscription(this.fileId, this.#context.tasks)
  }

  /** The one job that runs for this file, whichever view started it. */
  get job(): MediaJob | undefined {
    return this.windowJob ?? (this.transcription && toJob(this.transcription, this.#context.tasks))
  }

  /** Whether the user may change cues and translations now. */
  get isEditable(): boolean {
    return this.status === 'ready' && !this.job
  }

  /** The lists that views show: the stored ones or, while a job runs, its results so far. */
  get shownLists(): MediaLists {
    // A task that still waits for others, perhaps for long, hides nothing.
    if (this.transcription?.status === 'processing') {
      const transcript = this.#context.liveTranscripts.get(this.transcription.batchId)
      return { ...EMPTY_LISTS, ...(transcript && { transcript }) }
    }
    if (!this.liveTranslation) return this.lists
    const { translateId, texts } = this.liveTranslation
    const before = this.translates.get(translateId)
    const items = this.transcript.map((_, index) => {
      const text = texts.get(index)
      return text === undefined ? (before?.[index] ?? { text: '' }) : { text }
    })
    return { ...this.lists, translates: new Map(this.translates).set(translateId, items) }
  }

  /** The cues that the player shows over the picture. */
  get cues(): SubtitleCue[] {
    return this.shownLists === this.lists ? this.storedCues : this.#cuesOf(this.shownLists)
  }

  /** The cues that an export writes, without the partial results of a running job. */
  get storedCues(): SubtitleCue[] {
    return this.#cuesOf(this.lists)
  }

  get renderProps(): MediaSubtitleRenderProps {
    const { showSubtitle, subtitleMode } = this.subtitleState
    return {
      src: this.#context.addressOf(this.file),
      sourceFileName: this.file.name,
      isAudio: isAudioMediaFile(this.file),
      showSubtitle,
      subtitleMode,
      subtitleText: '',
      transcriptItems: this.storedCues,
      ...this.styles,
      durationInSeconds: this.file.videoInfo?.duration ?? 0,
      ...DEFAULT_VIDEO_DIMENSIONS,
      ...this.media,
    }
  }

  updateMedia(facts: Partial<MediaFacts>) {
    const media = { ...this.media, ...facts }
    if (isEqual(media, this.media)) return
    runInAction(() => {
      this.media = media
    })
  }

  /**
   * Runs work that replaces cues or adds to them, and settles with it. Throws when another job runs. To store its
   * result, the work passes the job to `changeLists`.
   */
  async runJob<T>(job: MediaJob, work: () => Promise<T>): Promise<T> {
    this.requireNoJob()
    this.#setJob(job)
    try {
      return await work()
    } finally {
      if (this.windowJob === job) this.#setJob(undefined)
    }
  }

  showLiveTranslation(translation: LiveTranslation) {
    runInAction(() => {
      this.liveTranslation = translation
    })
  }

  requireNoJob(except?: MediaJob) {
    if (this.job && this.job !== except)
      throw new Error(storeMessage('sivu3150', '此文件的字幕正在处理中，请等待完成或先取消。'))
  }

  #setJob(job: MediaJob | undefined) {
    runInAction(() => {
      this.windowJob = job
      this.liveTranslation = undefined
    })
  }

  #cuesOf({ transcript, translates }: MediaLists): SubtitleCue[] {
    const { subtitleMode, translateId } = this.subtitleState
    return buildMediaSubtitleCuesFromTranscriptItems(transcript, {
      subtitleMode,
      translateId,
      translateContents: translates,
    })
  }
}
