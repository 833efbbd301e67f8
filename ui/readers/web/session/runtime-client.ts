import runtimeSource from '../runtime/executor.ts?bundled'
import type {
  BlockMarkup,
  PageRuntimeRequest,
  PageRuntimeResults,
  WebPageAnnotation,
  WebPageTranslation,
} from '../runtime/types'

export const buildRuntimeScript = (request: PageRuntimeRequest) =>
  `(${runtimeSource})(${JSON.stringify(request)})`

/** The actions of the page runtime as typed calls. */
export class WebPageRuntimeClient {
  constructor(private readonly execute: (script: string) => Promise<unknown>) {}

  ensureLinkPolicy = () => this.#run('ensure-link-policy')
  getMeta = () => this.#run('get-meta')
  extractDocument = () => this.#run('extract-document')
  getSnapshot = () => this.#run('get-snapshot')
  applyTranslations = (items: WebPageTranslation[]) => this.#run('apply-translations', items)
  restoreOriginalContent = () => this.#run('restore-original-content')
  getSelectionAnchor = () => this.#run('get-selection-anchor')
  restoreAnnotations = (items: WebPageAnnotation[]) => this.#run('restore-annotations', items)
  printPage = () => this.#run('print-page')

  /** The whole document holds the page's text four times, and leaving the page is what takes the time. */
  extractBlockMarkup() {
    const extraction = buildRuntimeScript({ action: 'extract-document' })
    const script = `${extraction}.blocks.map(({ blockId, html }) => ({ blockId, html }))`
    return this.execute(script) as Promise<BlockMarkup[]>
  }

  #run<Action extends keyof PageRuntimeResults>(action: Action, payload?: PageRuntimeRequest['payload']) {
    return this.execute(buildRuntimeScript({ action, payload })) as Promise<PageRuntimeResults[Action]>
  }
}
