// Translates the paragraphs of a Word file with one request for each, and stores several of them in one write.
import type { TranslateStartParams, TranslationJob } from '../../translation'
import type { StoredTranslations } from '../stored-translations'
import type { DocParagraph } from './doc-paragraphs'

// Each write contains the whole map. Including the write itself, a crash loses the work of about a second.
const SAVE_DELAY_MS = 800

type Paragraph = Pick<DocParagraph, 'id' | 'text'>
type Store = Pick<StoredTranslations, 'load' | 'save' | 'textsOf'>

/** Everything that was translated is stored when this settles. A failed write ends the run. */
export async function translateDocParagraphs<P extends Paragraph>(
  job: TranslationJob,
  { translateId, forceRetranslate }: Pick<TranslateStartParams, 'translateId' | 'forceRetranslate'>,
  {
    paragraphs,
    store,
    onTranslated,
  }: { paragraphs: P[]; store: Store; onTranslated(paragraph: P, text: string): void },
) {
  await store.load()
  const missing = paragraphs.filter(({ id }) => forceRetranslate || !store.textsOf(translateId, id))
  const writer = new JoinedWriter((units) => store.save(translateId, units))
  // A stopped request may take a while to return, and the next run must find what this one has finished.
  job.signal.addEventListener('abort', writer.flush)
  let done = paragraphs.length - missing.length
  job.setProgress(done, paragraphs.length)
  try {
    for (const paragraph of missing) {
      writer.throwIfFailed()
      const texts = await job.translate([paragraph.text])
      writer.add(paragraph.id, texts)
      onTranslated(paragraph, texts[0] ?? '')
      job.setProgress(++done, paragraphs.length)
    }
  } finally {
    await writer.close()
  }
}

type Units = [id: string, texts: string[]][]

class JoinedWriter {
  readonly #write: (units: Units) => Promise<void>
  #unsaved: Units = []
  #timer: ReturnType<typeof setTimeout> | undefined
  #lastWrite: Promise<void> | undefined
  #failure: { error: unknown } | undefined

  constructor(write: (units: Units) => Promise<void>) {
    this.#write = write
  }

  add(id: string, texts: string[]) {
    this.#unsaved.push([id, texts])
    this.#timer ??= setTimeout(this.flush, SAVE_DELAY_MS)
  }

  flush = () => {
    clearTimeout(this.#timer)
    this.#timer = undefined
    if (!this.#unsaved.length) return
    this.#lastWrite = this.#write(this.#unsaved.splice(0)).catch((error) => {
      console.error('Translations were not stored:', error)
      this.#failure ??= { error }
    })
  }

  throwIfFailed() {
    if (this.#failure) throw this.#failure.error
  }

  /** The store writes in order, so the last write ends last. */
  async close() {
    this.flush()
    await this.#lastWrite
    this.throwIfFailed()
  }
}
