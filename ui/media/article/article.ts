// The transcript of a recording as one text, with its translations. It outlives the screen, so that a translation
// continues while other tabs are shown.
import { throttle } from 'es-toolkit'
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import { joinTranscriptParagraphText } from '../../../base/subtitles/paragraphs'
import { promiseWithSignal } from '../../../base/timeout'
import { isRecord, textOf } from '../../../base/values'
import type { Stores } from '../../common/inject'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { type ReadingMode, type TranslateStartParams, TranslationRun } from '../../translation'
import type { MediaJob } from '../session/media-job'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { cutArticle } from './article-pieces'

type Services = Pick<Stores, 'mediaSubtitleStore' | 'translateService'>

const SHOW_INTERVAL_MS = 100

export interface ArticleView {
  mode: ReadingMode
  /** The translation to show. Without it the original is shown. */
  translateId?: string
}

export class Article {
  view: ArticleView = { mode: 'original' }
  /** The text that a running translation has returned so far. */
  partialTranslation: string | undefined = undefined

  readonly #session: MediaSubtitleSession
  readonly #services: Services

  constructor(session: MediaSubtitleSession, services: Services) {
    this.#session = session
    this.#services = services
    makeObservable(this, {
      view: observableRef,
      partialTranslation: observableRef,
      text: computed,
      shownText: computed,
    })
  }

  get text(): string {
    return joinTexts(this.#session.shownLists.transcript)
  }

  get shownText(): string {
    const stored = this.#session.articleTranslates.get(this.view.translateId ?? '')
    const translation = this.partialTranslation ?? getArticleTranslateText(stored)
    if (!translation || this.view.mode === 'original') return this.text
    return this.view.mode === 'translated' ? translation : `${this.text}\n\n${translation}`
  }

  show = (view: ArticleView) => this.#set({ view })

  /**
   * Translates the text. When the run fails or is cancelled, the previous view is restored. Failures are shown in a
   * notice, so the promise never rejects.
   */
  translateArticleText = async (params: TranslateStartParams) => {
    const { translateId } = params
    const { view, text } = this
    if (!text) return
    const run = new TranslationRun(this.#services.translateService)
    const job: MediaJob = {
      kind: 'articleTranslation',
      get progress() {
        return run.progress
      },
      cancel: run.cancel,
    }
    const outcome = await run.start(params, ({ signal, translate, setProgress }) =>
      this.#session.runJob(job, async () => {
        // An hour of speech is too long for one request, and a failure keeps the pieces that are finished.
        const pieces = cutArticle(text)
        const arrived: string[] = []
        const show = throttle(() => this.#set({ partialTranslation: joinTexts(arrived) }), SHOW_INTERVAL_MS)
        this.#set({ view: { mode: 'bilingual', translateId } })
        const onPiece = (index: number, piece: string) => {
          arrived[index] = piece
          setProgress(Object.keys(arrived).length - 1, pieces.length) // The newest piece may still be incomplete.
          show()
        }
        // A plugin that doesn't stop would keep the file locked until its reply.
        const translating = promiseWithSignal(translate(pieces, onPiece), signal)
        const translations = await translating.finally(show.cancel)
        await this.#store((all) =>
          all.set(
            translateId,
            translations.map((translation) => ({ text: translation })),
          ),
        )
      }),
    )
    this.#set({ partialTranslation: undefined, ...(outcome !== 'done' && { view }) })
    if (outcome === 'done') toast.success(storeMessage('sivu595', '翻译成功'))
  }

  async delete(translateId: string) {
    await this.#store((all) => all.delete(translateId))
    if (this.view.translateId === translateId) this.show({ mode: 'original' })
  }

  #store(change: (all: Map<string, unknown>) => unknown) {
    const all = new Map(this.#session.articleTranslates)
    change(all)
    return this.#services.mediaSubtitleStore.persistArticleTranslates(this.#session.file, all)
  }

  #set(changes: Partial<Pick<Article, 'view' | 'partialTranslation'>>) {
    runInAction(() => Object.assign(this, changes))
  }
}

/** Reads a stored translation. Older ones are a single record or text. */
export const getArticleTranslateText = (stored: unknown): string =>
  joinTexts(Array.isArray(stored) ? stored : [stored])

function joinTexts(items: readonly unknown[]): string {
  const pieces: string[] = []
  let last = '' // Joining with the whole text so far would read it again for each of thousands of cues.
  for (const item of items) {
    const text = normalizeArticleTextSegment(textOf(isRecord(item) ? item.text : item))
    pieces.push(joinTranscriptParagraphText(last, text).slice(last.length))
    last = text || last
  }
  return pieces.join('')
}

const normalizeArticleTextSegment = (text: string): string =>
  text.split(/\r?\n|\r/).reduce(joinTranscriptParagraphText, '')
