// A Word file in its tab: the drawn pages, the translation shown in them, and a running translation.
import { makeObservable, observableRef, reaction, runInAction } from 'mobx'
import { host } from '../../common/host'
import { keepReadingPlace } from '../../common/reading-place'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { toast } from '../../kit'
import type { TranslatesStore } from '../../library'
import {
  type PluginTranslateService,
  type ReadingMode,
  type TranslateStartParams,
  type TranslateViewParams,
  TranslationRun,
} from '../../translation'
import { StoredTranslations, unitKey } from '../stored-translations'
import { findEarlierBlocks } from '../text-blocks'
import { alignContentsEntries } from './contents-entries'
import { placeCroppedPictures } from './cropped-pictures'
import { type DocParagraph, extractDocParagraphs } from './doc-paragraphs'
import { toPlainHtml } from './export/plain-html'
import { fitPages } from './fit-pages'
import { breakLongWords } from './long-words'
import { addPageFooters, type RenderedDocx, renderDocx } from './render-docx'
import { placeTabStops } from './tab-stops'
import { placeTextSides } from './text-sides'
import { translateDocParagraphs } from './translate-paragraphs'

/**
 * Holds the state of one open Word file and connects drawing, translating and exporting it.
 * Loading renders the bytes, extracts the paragraphs, adjusts the layout and then publishes the
 * paragraphs with the status. New translations go into a map of this tab and into the store, and a
 * reaction to the chosen view and the stored contents shows every paragraph again. Exporting reads
 * the same drawn pages, so it needs a load that got as far as drawing them.
 */
interface Services {
  translatesStore: TranslatesStore
  translateService: PluginTranslateService
}

export class OpenDocx {
  status: 'loading' | 'shown' | 'failed' = 'loading'
  paragraphs: DocParagraph[] = []
  /** The parameters of the shown translation, or undefined for the original. */
  translateParams: (Partial<TranslateStartParams> & TranslateViewParams) | undefined = undefined
  readonly run: TranslationRun
  readonly translations: StoredTranslations

  /** The paragraphs that this tab has translated, by key. They are shown before they are stored. */
  readonly #recent = new Map<string, string>()
  readonly #stopUpdatingView: () => void
  /**
   * These do nothing until loading replaces them, so that dispose can call both at any time, even
   * after a failed load.
   */
  #stopFitting = () => {}
  #stopKeepingPlace = () => {}
  #rendered: RenderedDocx | undefined

  constructor(
    readonly file: LibraryFileRecord,
    { translatesStore, translateService }: Services,
  ) {
    this.run = new TranslationRun(translateService)
    this.translations = new StoredTranslations(file, translatesStore)
    makeObservable(this, { status: observableRef, paragraphs: observableRef, translateParams: observableRef })
    // The first function returns a new array on each run, so a change of either value triggers the
    // effect. #recent is a plain map that MobX does not observe, which is why startTranslate has
    // to call #show itself.
    this.#stopUpdatingView = reaction(
      () => [this.translateParams, this.translations.contents],
      () => this.#applyDocViewMode(),
    )
  }

  /** Draws the file into the document of a sealed frame. Never rejects. */
  async loadDocxDocument(content: Document) {
    // Not awaited, so that drawing does not wait for the stored translations, and a failure to
    // read them leaves the document readable.
    this.translations.load().catch((error) => console.error('The translations were not read:', error))
    try {
      const bytes = await host.file.readDocx(this.file)
      if (!bytes) throw new Error('DOCX file not found')
      this.#rendered = await renderDocx(bytes, content)
      const paragraphs = extractDocParagraphs(this.#rendered.wrapper)
      // The footers are added after the paragraphs have been extracted, so that page numbers are not translated.
      addPageFooters(this.#rendered.wrapper)
      placeTextSides(this.#rendered.wrapper)
      alignContentsEntries(this.#rendered.wrapper)
      placeCroppedPictures(this.#rendered.wrapper)
      placeTabStops(this.#rendered.wrapper)
      breakLongWords(this.#rendered.wrapper)
      // Comes after breakLongWords, because it shrinks pages whose content is too wide, and an
      // unbroken word in a table would count towards that width.
      this.#stopFitting = fitPages(this.#rendered.wrapper)
      // Both change in one action, so that whoever reacts to 'shown' also finds the paragraphs.
      runInAction(() => {
        this.paragraphs = paragraphs
        this.status = 'shown'
      })
      this.#stopKeepingPlace = keepReadingPlace({
        fileId: this.file.fileId,
        scroller: content.documentElement,
        blocks: findEarlierBlocks(this.#rendered.wrapper),
      })
    } catch (error) {
      console.error('The Word file was not drawn:', error)
      runInAction(() => {
        this.status = 'failed'
      })
    }
  }

  async startTranslate(params: TranslateStartParams) {
    // The view is switched before the run starts, so that #show already finds the translateId and
    // the mode when the first text arrives.
    this.switchView('bilingual', params)
    await this.run.start(params, (job) =>
      translateDocParagraphs(job, params, {
        paragraphs: this.paragraphs,
        store: this.translations,
        onTranslated: (paragraph, text) => {
          // Must come before #show, which looks the text up in this map.
          this.#recent.set(unitKey(params.translateId, paragraph.id), text)
          // Any change moves everything after it, which takes some 50 ms in a long document. So paragraphs out of view
          // change all at once, when they have been stored.
          if (paragraph.isInView) this.#show(paragraph)
        },
      }),
    )
  }

  switchView(viewMode: ReadingMode, params?: TranslateStartParams | TranslateViewParams) {
    runInAction(() => {
      // The given viewMode replaces one inside params. Each call makes a new object, so choosing
      // the same translated mode again still triggers the reaction, while going from original to
      // original does not.
      this.translateParams = viewMode === 'original' ? undefined : { ...params, viewMode }
    })
  }

  async deleteTranslation(translateId: string, keys: string[]) {
    if (translateId === this.translateParams?.translateId) this.switchView('original')
    // #translationOf looks into #recent before the store, so texts left here would still be found
    // after the stored ones are gone.
    for (const { id } of this.paragraphs) this.#recent.delete(unitKey(translateId, id))
    await this.translations.delete(keys)
  }

  /** Exports the document as it is shown, and notifies the user of the outcome. Never rejects. */
  async exportDocDocument(name: string) {
    try {
      if (!this.#rendered) throw new Error('The document is not drawn')
      // Only a head start while the pages are being converted. A failure here is logged and does
      // not end the export.
      host.file.prepareDocExport().catch((error) => console.warn('The writer was not loaded ahead:', error))
      const html = await toPlainHtml(this.#rendered)
      const { success, message } = await host.file.exportDoc({ name }, html)
      // A cancelled export ends without a message. Any other failure is thrown to the catch below,
      // which shows the toast for it.
      if (success) toast({ title: storeMessage('sivu5', '导出成功'), variant: 'success' })
      else if (message !== 'cancel') throw new Error(`The host did not write the file: ${message}`)
    } catch (error) {
      console.error('The Word file was not exported:', error)
      toast({ title: storeMessage('sivu6', '导出失败'), variant: 'destructive' })
    }
  }

  dispose() {
    this.run.dispose()
    this.#stopUpdatingView()
    this.#stopFitting()
    this.#stopKeepingPlace()
    this.translations.dispose()
  }

  #applyDocViewMode() {
    for (const paragraph of this.paragraphs) this.#show(paragraph)
  }

  #show(paragraph: DocParagraph) {
    // Without parameters the mode is 'original' and no text is looked up.
    const { translateId, viewMode = 'original' } = this.translateParams ?? {}
    paragraph.show(viewMode, translateId && this.#translationOf(translateId, paragraph.id))
  }

  #translationOf(translateId: string, id: string): string | undefined {
    // A text from this tab wins over the stored one, even if it is empty, because ?? passes over
    // only null and undefined. Of several stored texts the first is taken.
    return this.#recent.get(unitKey(translateId, id)) ?? this.translations.textsOf(translateId, id)?.[0]
  }
}
