import runtimeSource from '../runtime/executor.ts?bundled'
import type {
  PageRuntimeRequest,
  PageRuntimeResults,
  WebPageAnnotation,
  WebPageTranslation,
} from '../runtime/types'

export const buildRuntimeScript = (request: PageRuntimeRequest) =>
  `(${runtimeSource})(${JSON.stringify(request)})`

/** Provides the actions of the page runtime as typed methods. */
export class WebPageRuntimeClient {
  constructor(private readonly execute: (script: string) => Promise<unknown>) {}

  ensureLinkPolicy = () => this.#run('ensure-link-policy')
  getMeta = () => this.#run('get-meta')
  extractDocument = () => this.#run('extract-document')
  /**
   * Returns only what translating needs. The whole document contains the text of the page four times, and transferring
   * it takes most of the time.
   */
  extractBlockMarkup = () => this.#run('extract-block-markup')
  getSnapshot = () => this.#run('get-snapshot')
  applyTranslations = (items: WebPageTranslation[]) => this.#run('apply-translations', items)
  restoreOriginalContent = () => this.#run('restore-original-content')
  getSelectionAnchor = () => this.#run('get-selection-anchor')
  restoreAnnotations = (items: WebPageAnnotation[]) => this.#run('restore-annotations', items)
  printPage = () => this.#run('print-page')

  /** Requests the result as one JSON text, which is transferred several times faster than thousands of values. */
  async #run<Action extends keyof PageRuntimeResults>(
    action: Action,
    payload?: PageRuntimeRequest['payload'],
  ): Promise<PageRuntimeResults[Action]> {
    const result = await this.execute(`JSON.stringify(${buildRuntimeScript({ action, payload })})`)
    return JSON.parse(String(result))
  }
}
