// Translates all cues of a recording. Every view that offers this calls the same function, so that each can follow and
// cancel the run.
import { throttle } from 'es-toolkit'
import type { TranscriptItem } from '../../../base/subtitles/types'
import { promiseWithSignal } from '../../../base/timeout'
import type { Stores } from '../../common/inject'
import { type TranslateStartParams, type TranslationOutcome, TranslationRun } from '../../translation'
import type { MediaJob } from './media-job'
import type { MediaLists, MediaSubtitleSession } from './media-subtitle-session'

type Services = Pick<Stores, 'mediaSubtitleStore' | 'translateService'>

/** Longer than a frame, so that thousands of texts that arrive at once are not shown one by one. */
const SHOW_INTERVAL_MS = 100

/**
 * Shows texts as they arrive, and stores them when all are there. A cancelled or failed run leaves the stored texts as
 * they were. Failures are shown in a notice, so the promise never rejects.
 */
export function translateCues(
  { mediaSubtitleStore, translateService }: Services,
  session: MediaSubtitleSession,
  params: TranslateStartParams,
): Promise<TranslationOutcome> {
  const { translateId, replaceOriginal } = params
  const run = new TranslationRun(translateService)
  const job: MediaJob = {
    kind: 'translation',
    get progress() {
      return run.progress
    },
    cancel: run.cancel,
  }
  return run.start(params, ({ signal, translate, setProgress }) =>
    session.runJob(job, async () => {
      const { file, lists } = session
      const texts = new Map<number, string>()
      const show = throttle(() => {
        setProgress(texts.size, lists.transcript.length)
        session.showLiveTranslation({ translateId, texts })
      }, SHOW_INTERVAL_MS)
      const translating = translate(
        lists.transcript.map(({ text }) => text),
        (index, text) => {
          texts.set(index, text)
          show()
        },
      )
      // A plugin that doesn't stop would keep the file locked until its reply.
      const translated = await promiseWithSignal(translating, signal).finally(show.cancel)
      const changes = replaceOriginal
        ? replaceTexts(lists, translated, translateId)
        : { translates: new Map(lists.translates).set(translateId, toItems(translated)) }
      await mediaSubtitleStore.changeLists(file, changes, { job })
      await mediaSubtitleStore.persistSubtitleState(file, {
        showSubtitle: true,
        subtitleMode: replaceOriginal ? 'original' : 'bilingual',
        translateId: replaceOriginal ? null : translateId,
      })
    }),
  )
}

const toItems = (texts: string[]) => texts.map((text) => ({ text }))

/** Replaces the texts of the cues and keeps their times. Existing translations into the same language are dropped. */
function replaceTexts(
  { transcript, translates }: MediaLists,
  texts: string[],
  translateId: string,
): MediaLists {
  const isStale = (id: string) => id === translateId || id.startsWith(`${translateId}-`)
  const replace = (item: TranscriptItem, index: number) => ({
    ...item,
    text: texts[index]?.trim() || item.text,
  })
  return {
    transcript: transcript.map(replace),
    translates: new Map([...translates].filter(([id]) => !isStale(id))),
  }
}
