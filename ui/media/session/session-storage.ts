// Reads and writes the parts beside a recording that belong to its session.
import { isEqual } from 'es-toolkit'
import { runInAction } from 'mobx'
import {
  normalizeMediaSubtitleState,
  normalizeTranslateContentsMap,
  readStoredMap,
} from '../../../base/subtitles/state'
import { normalizeTranscriptList, serializeTranscriptList } from '../../../base/subtitles/transcript'
import { toError } from '../../../base/values'
import { customEvents, type EventName, type EventPayload, eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import type { DataPart } from '../../common/types'
import type { TranslatesStore } from '../../library'
import { JoinedSave } from './joined-save'
import type { MediaLists, MediaSubtitleSession } from './media-subtitle-session'
import { type SubtitleStyles, toStyles } from './subtitle-styles'

const TRANSCRIPT_PART = 'transcriptInfo'
const ARTICLES_PART = 'mediaSubtitleArticleTranslates'
const STATE_PART = 'mediaSubtitleState'
const STYLE_PART = 'subtitleStyle'
const TRANSLATION_STYLE_PART = 'translationSubtitleStyle'

export class SessionStorage {
  /** True while the session announces its own changes, so that its listeners ignore them. */
  isAnnouncing = false
  /** The newest load. The results of an earlier one are dropped. */
  loading: Promise<void> | undefined

  readonly #session: MediaSubtitleSession
  readonly #host: Pick<Sivu, 'file'>
  readonly #translates: TranslatesStore
  /** Other parts that are stored with the next write of the lists, by name. */
  readonly #otherParts = new Map<string, DataPart>()
  /** Whether a load has read the parts, or is reading them, and the session doesn't show them yet. */
  #isLoadPending = false
  /** Whether a write has failed halfway, so that the lists on the disk are unknown. */
  #isDiskUncertain = false

  readonly #lists: JoinedSave<Pick<MediaSubtitleSession, 'lists' | 'baseline'>>
  readonly #articles: JoinedSave<MediaSubtitleSession['articleTranslates']>
  readonly #state: JoinedSave<MediaSubtitleSession['subtitleState']>
  readonly #styles: JoinedSave<MediaSubtitleSession['styles']>

  constructor(session: MediaSubtitleSession, host: Pick<Sivu, 'file'>, translates: TranslatesStore) {
    this.#session = session
    this.#host = host
    this.#translates = translates
    this.#lists = new JoinedSave({
      read: () => ({ lists: session.lists, baseline: session.baseline }),
      write: ({ lists }) => this.#writeLists(lists),
      restore: (stored) => {
        this.#otherParts.clear()
        this.#show(stored)
      },
    })
    this.#articles = new JoinedSave({
      read: () => session.articleTranslates,
      write: (articles) => this.#write({ fileName: ARTICLES_PART, contents: [...articles] }),
      restore: (articleTranslates) => this.#show({ articleTranslates }),
    })
    this.#state = new JoinedSave({
      read: () => session.subtitleState,
      write: async (state) => {
        await this.#write({ fileName: STATE_PART, contents: state })
        this.announce(customEvents.mediaSubtitleStateUpdated, { fileId: session.fileId, state })
      },
      restore: (subtitleState) => this.#show({ subtitleState }),
    })
    this.#styles = new JoinedSave({
      read: () => session.styles,
      write: async ({ subtitleStyle: style, translationSubtitleStyle: translationStyle }) => {
        await this.#write([
          { fileName: STYLE_PART, contents: style },
          { fileName: TRANSLATION_STYLE_PART, contents: translationStyle },
        ])
        const { fileId } = session
        this.announce(customEvents.mediaSubtitleStyleUpdated, { fileId, style, translationStyle })
      },
      restore: (styles) => this.#show({ styles }),
    })
  }

  saveLists(otherParts: DataPart[] = []): Promise<void> {
    for (const part of otherParts) this.#otherParts.set(part.fileName, part)
    return this.#lists.save()
  }

  saveArticles = () => this.#articles.save()
  saveState = () => this.#state.save()
  saveStyles = () => this.#styles.save()

  get isSaving(): boolean {
    return this.#saves.some((save) => save.isSaving)
  }

  /** Resolves when no write is running. It never rejects, since each save reports its own failure. */
  settled = () => Promise.all(this.#saves.map((save) => save.settled()))

  get #saves() {
    return [this.#lists, this.#articles, this.#state, this.#styles]
  }

  /** Takes over lists that another part of the window has stored. */
  adoptLists(changes: Partial<MediaLists>) {
    if (this.#session.status === 'new') return
    if (this.#session.status !== 'ready') return void this.load()
    const lists = { ...this.#session.lists, ...changes }
    this.#lists.stored = { lists, baseline: lists }
    this.#show(this.#lists.stored)
  }

  adoptState(subtitleState: MediaSubtitleSession['subtitleState']) {
    this.#state.stored = subtitleState
    this.#show({ subtitleState })
  }

  adoptStyles(styles: SubtitleStyles) {
    this.#styles.stored = styles
    this.#show({ styles })
  }

  /** Resolves when the parts have been read, or could not be read; the session's `status` shows which. */
  load(): Promise<void> {
    if (this.#session.status !== 'ready') this.#show({ status: 'loading', failure: undefined })
    const loading: Promise<void> = this.#load(() => this.loading === loading)
    this.loading = loading
    return loading
  }

  async #load(isCurrent: () => boolean): Promise<void> {
    await this.settled()
    const { file, lists } = this.#session
    const read = async (name: string) =>
      (await this.#host.file.readFileData(file.path, name, file.workspaceId, true))[name]
    // The parts are read separately, so that a damaged style doesn't hide the transcript.
    this.#isLoadPending = true
    const [translates, transcript, ...others] = await Promise.allSettled([
      this.#translates.read(file, true),
      ...[TRANSCRIPT_PART, ARTICLES_PART, STATE_PART, STYLE_PART, TRANSLATION_STYLE_PART].map(read),
    ])
    if (!isCurrent()) return
    // The user has changed the lists in the meantime.
    if (this.#lists.isSaving || this.#session.lists !== lists) return this.load()
    this.#isLoadPending = false

    const [articles, state, style, translationStyle] = others.map(valueOrNothing)
    this.#articles.stored = readStoredMap(articles)
    this.#show({ articleTranslates: this.#articles.stored })
    this.adoptState(normalizeMediaSubtitleState(state))
    this.adoptStyles(toStyles(style, translationStyle))

    const unread = [transcript, translates].find((part) => part?.status === 'rejected')
    if (unread) return this.#show({ status: 'failed', failure: toError(unread.reason) })
    this.#show({ status: 'ready' })
    const stored = {
      transcript: normalizeTranscriptList(valueOrNothing(transcript)),
      translates: normalizeTranslateContentsMap(valueOrNothing(translates)),
    }
    if (!isEqual(stored, lists)) this.adoptLists(stored) // Adopting equal lists would drop the undo steps.
  }

  /** Writes only the list that has changed, since a list of thousands of cues takes long to reach the host. */
  async #writeLists({ transcript, translates }: MediaLists) {
    const { file, fileId } = this.#session
    const before = this.#lists.stored.lists
    const hasNewCues = this.#isDiskUncertain || transcript !== before.transcript
    const hasNewTranslations = this.#isDiskUncertain || translates !== before.translates
    const otherParts = [...this.#otherParts.values()]
    const transcriptInfo = hasNewCues ? serializeTranscriptList(transcript) : undefined
    // The host takes what was read last for the version that was changed.
    const base = this.#isLoadPending ? before : undefined
    const transcriptBase = base && { base: serializeTranscriptList(base.transcript) }
    const parts = transcriptInfo
      ? [{ fileName: TRANSCRIPT_PART, contents: transcriptInfo, ...transcriptBase }, ...otherParts]
      : otherParts
    this.#isDiskUncertain = true
    if (hasNewTranslations)
      await this.#translates.replace(file, new Map(translates), parts, base && new Map(base.translates))
    else if (parts.length) await this.#write(parts)
    this.#isDiskUncertain = false
    for (const part of otherParts)
      if (this.#otherParts.get(part.fileName) === part) this.#otherParts.delete(part.fileName)

    if (transcriptInfo) this.announce(customEvents.mediaTranscriptUpdated, { fileId, transcriptInfo })
    if (hasNewTranslations)
      this.announce(customEvents.mediaSubtitleTranslatesUpdated, { fileId, translates: [...translates] })
  }

  async #write(parts: DataPart | DataPart[]) {
    const { path, workspaceId } = this.#session.file
    await this.#host.file.saveFileData(path, parts, workspaceId)
  }

  announce<Name extends EventName>(name: Name, payload: EventPayload<Name>) {
    this.isAnnouncing = true
    eventBus.emit(name, payload)
    this.isAnnouncing = false
  }

  #show(changes: Partial<MediaSubtitleSession>) {
    runInAction(() => Object.assign(this.#session, changes))
  }
}

const valueOrNothing = (part: PromiseSettledResult<unknown> | undefined): unknown =>
  part?.status === 'fulfilled' ? part.value : undefined
