// Runs the one translation that the quick-translate window shows.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { readPartialTranslation } from '../../../base/translation/reply'
import { isRecord } from '../../../base/values'
import type { OpenRecord } from '../../../bridge/records'
import type { TextToTranslate } from '../../../bridge/translate-window'
import { customEvents, eventBus } from '../../common/events'
import { hostChannel } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { changeHistory } from '../history/history-file'
import type { TranslateStartParams } from '../params'
import { translateTexts } from '../run/translate-texts'
import type { PluginTranslateService } from '../service/translate-service'

/**
 * `start` goes from 'running' to 'done' or 'failed', and `cancel` goes back to 'idle'. While
 * 'running', `text` may be empty or only the beginning of the translation.
 */
export type QuickResult =
  | { phase: 'idle' }
  | { phase: 'running' | 'done'; text: string; lang: string }
  | { phase: 'failed'; reason: unknown }

export class QuickTranslation {
  result: QuickResult = { phase: 'idle' }

  readonly #service: PluginTranslateService
  /**
   * Belongs to the latest start and is kept after its end. Aborting it then changes nothing that
   * is already shown.
   */
  #controller: AbortController | undefined
  #saving: Promise<void> | undefined

  constructor(service: PluginTranslateService) {
    this.#service = service
    makeObservable(this, { result: observableRef })
  }

  /** Starts a translation after stopping the previous one. Never rejects. */
  async start(content: TextToTranslate, params: TranslateStartParams) {
    this.cancel()
    this.#controller = new AbortController()
    const { signal } = this.#controller
    // The signal is this call's own, so whatever a stopped translation still delivers is dropped
    // and cannot overwrite the result of a newer one.
    const show = (result: QuickResult) => signal.aborted || this.#show(result)
    const showPart = (text: string) => show({ phase: 'running', text, lang: params.lang })
    let reply = ''
    const stopListening = eventBus.on(customEvents.translateStream, ({ signalId, message }) => {
      if (signalId !== params.signalId) return
      // The messages are pieces of one reply, so the whole reply so far is read again each time.
      reply += message
      showPart(readPartialTranslation(reply))
    })
    showPart('')
    try {
      const onItem = (_index: number, text: string) => showPart(text)
      const [text = ''] = await translateTexts(this.#service, params, [content.text], { signal, onItem })
      show({ phase: 'done', text, lang: params.lang })
      // A stopped request has thrown before this line, so only complete translations are stored.
      // The write is not awaited here; `finish` waits for it.
      this.#saving = addToHistory(content, text)
    } catch (error) {
      // A stop lands here too, but `show` ignores it because the signal is aborted.
      show({ phase: 'failed', reason: error })
    } finally {
      stopListening()
    }
  }

  cancel() {
    this.#controller?.abort()
    this.#show({ phase: 'idle' })
  }

  /** Stops a running translation, and resolves once a finished one is in the history. */
  async finish() {
    // Unlike `cancel`, this leaves `result` as it stands.
    this.#controller?.abort()
    await this.#saving
  }

  #show(result: QuickResult) {
    runInAction(() => {
      this.result = result
    })
  }
}

/** Texts that don't come from a document have no history. */
async function addToHistory(
  { text, curFile, translateAnnotation: annotation }: TextToTranslate,
  target: string,
) {
  // An edited text arrives without these fields, since `QuickWindow.submit` then passes on `text`
  // alone.
  if (!curFile?.path || !annotation) return
  const entry = {
    time: new Date().toISOString(),
    pageLabel: pageOf(annotation),
    origin: text,
    target,
    type: 'translate',
    annotation,
  }
  try {
    // The newest entry comes first. The main window is told only after the change has succeeded,
    // with the history that it returned.
    const history = await changeHistory(curFile, (stored) => [entry, ...stored])
    const data = { history, fileId: curFile.fileId }
    hostChannel.send('from-translate-window', { type: 'update-translate-history', data })
  } catch (error) {
    // The error ends here, so `finish` still resolves and the window can close.
    toast.error(storeMessage('sivu2695', '译文未能保存到翻译历史'), error)
  }
}

/**
 * Returns the printed page number if it is a number, or else the page's position in the file; 0 in a book without
 * pages.
 */
function pageOf({ pageLabel, position }: OpenRecord): number {
  // The label '12' gives 12. The label 'iv' is not a number, so a `pageIndex` of 3 gives 4.
  if (Number(pageLabel) > 0) return Number(pageLabel)
  return isRecord(position) && typeof position.pageIndex === 'number' ? position.pageIndex + 1 : 0
}
