// Translates the displayed page in place. Translations of web pages are not stored.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { storeMessage, type TextPair } from '../../common/texts'
import { toast } from '../../kit'
import type { TranslateStartParams, TranslationJob, TranslationRun } from '../../translation'
import type { WebPageSession } from './session/web-page-session'

type Page = Pick<
  WebPageSession,
  'extractParagraphs' | 'applyTranslation' | 'resetOriginalContent' | 'isReady'
>

const NO_CONTENT: TextPair = ['sivu772', '无法提取页面内容，请稍后再试']
const FAILED: TextPair = ['sivu771', '翻译过程中出错，请稍后再试']

export class PageTranslation {
  /** The parameters of the translation that the page shows. */
  shown: TranslateStartParams | undefined = undefined

  constructor(
    private readonly page: Page,
    readonly run: TranslationRun,
  ) {
    makeObservable(this, { shown: observableRef })
  }

  async translateWebPage(params: TranslateStartParams) {
    await this.run.start(params, (job) => this.#translate(job, params))
  }

  /** Restores the original text, unless the view has moved on to another page. */
  async showOriginal() {
    if (this.page.isReady()) await this.page.resetOriginalContent()
    this.#setShown(undefined)
  }

  async #translate({ translate, signal }: TranslationJob, params: TranslateStartParams) {
    // `TranslationRun` reports failures of the service with the message of the service. Failures in the page have
    // messages that mean nothing to the user.
    const reportPageFailure = (error: unknown) => {
      if (signal.aborted) return
      console.error('翻译过程出错', error)
      reportFailure(FAILED)
    }
    const blocks = await this.page.extractParagraphs().catch(reportPageFailure)
    if (!blocks || signal.aborted) return
    if (!blocks.length) return reportFailure(NO_CONTENT)

    const texts = await translate(blocks.map(({ html }) => html))
    const items = blocks.map(({ blockId }, index) => ({ blockId, text: texts[index] ?? '' }))
    const count = await this.page.applyTranslation(items).catch(reportPageFailure)
    if (count === 0) reportFailure(FAILED)
    if (!count) return
    this.#setShown(params)
    toast.success(storeMessage('sivu595', '翻译成功'))
  }

  #setShown(params: TranslateStartParams | undefined) {
    runInAction(() => {
      this.shown = params
    })
  }
}

export function reportFailure(reason: TextPair) {
  toast.error(storeMessage('sivu596', '翻译失败'), storeMessage(...reason))
}
