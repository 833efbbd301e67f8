// The translations of one book: translating it chapter by chapter, choosing the shown translation, and exporting one.
import { delay } from 'es-toolkit'
import { makeObservable, observableRef, runInAction } from 'mobx'
import { host } from '../../../common/host'
import type { Stores } from '../../../common/inject'
import { storeMessage } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { toast } from '../../../kit'
import {
  type ReadingMode,
  type TranslateStartParams,
  type TranslateViewParams,
  type TranslationJob,
  TranslationRun,
} from '../../../translation'
import { StoredTranslations } from '../../stored-translations'
import { toBilingualChapter } from './bilingual-chapter'
import { type EpubChapter, findKnownTexts, readEpubChapter } from './epub-chapter'

/**
 * Holds which translation is shown and in which mode, and fills the store that the shown texts
 * come from. Chapters are parsed once, compared with the stored texts, translated where texts are
 * missing, and saved one by one. Changes of `params` and `mode` go through `#show`, so that
 * observers see them together.
 */
export class BookTranslation {
  readonly run: TranslationRun
  readonly stored: StoredTranslations
  /** The parameters of the shown translation. */
  params: Partial<TranslateStartParams & TranslateViewParams> | undefined = undefined
  /** Undefined while no translation is chosen; the tabs of the reading modes are then hidden. */
  mode: ReadingMode | undefined = undefined

  readonly #file: LibraryFileRecord
  /**
   * The promise rather than its result, so that callers who arrive during parsing share the work.
   */
  #chapters: Promise<EpubChapter[]> | undefined

  constructor(file: LibraryFileRecord, stores: Pick<Stores, 'translateService' | 'translatesStore'>) {
    this.#file = file
    this.run = new TranslationRun(stores.translateService)
    this.stored = new StoredTranslations(file, stores.translatesStore)
    // Observed by reference: `params` is replaced as a whole and not changed in place.
    makeObservable(this, { params: observableRef, mode: observableRef })
  }

  /** Returns the texts that the chapter shows in addition to its own text or instead of it. */
  textsOf(chapterId: string): string[] | undefined {
    const translateId = this.params?.translateId
    return translateId ? this.stored.textsOf(translateId, chapterId) : undefined
  }

  /** Reads the stored translations, and returns the chapters that have text. The book is parsed once. */
  async loadBookData(): Promise<EpubChapter[]> {
    // A failed attempt is forgotten, so that the next call parses again, while those already
    // waiting still get the error.
    this.#chapters ??= extractChapterParagraphs(this.#file).catch((error) => {
      this.#chapters = undefined
      throw error
    })
    const [chapters] = await Promise.all([this.#chapters, this.stored.load()])
    return chapters
  }

  translateChapters = async (params: TranslateStartParams) => {
    // Shown before there are any texts, so that the tabs appear at once.
    this.#show(params, 'bilingual')
    const outcome = await this.run.start(params, (job) => this.#translate(params, job))
    if (outcome === 'done') toast({ title: storeMessage('sivu595', '翻译成功'), variant: 'success' })
    else if (!this.run.isRunning && !this.#hasStored(params.translateId)) this.#show(undefined, undefined)
  }

  switchView = (mode: ReadingMode, params: TranslateViewParams) => {
    // Here "original" drops the chosen translation and thereby hides the tabs. `setMode` with the
    // same mode keeps the choice, so the user can switch back.
    if (mode === 'original') this.#show(undefined, undefined)
    else this.#show(params, mode)
  }

  setMode = (mode: ReadingMode) => this.#show(this.params, mode)

  exportTranslatedEpub = async (translateId: string) => {
    try {
      const changed = []
      for (const { id, href, xml } of await this.loadBookData()) {
        const texts = this.stored.textsOf(translateId, id)
        // Chapters without stored texts are left out, so the host gets only those that change.
        if (texts) changed.push({ href, xml: toBilingualChapter(xml, texts) })
        await yieldToInput()
      }
      const { success, message } = await host.file.exportEpub(this.#file, changed)
      // There are three outcomes: success is announced, the message "cancel" ends silently, and
      // anything else is thrown to the catch below, which reports it.
      if (success) toast({ title: storeMessage('sivu5', '导出成功'), variant: 'success' })
      else if (message !== 'cancel') throw new Error(message)
    } catch (error) {
      console.error('The book was not exported:', error)
      toast.error(
        storeMessage('sivu6', '导出失败'),
        storeMessage('sivu762', '导出失败，请检查文件是否可写或稍后重试。'),
      )
    }
  }

  dispose() {
    this.run.dispose()
    this.stored.dispose()
  }

  /**
   * Goes through the chapters in order and requests only missing texts. Known texts ["一", "",
   * undefined, undefined] lead to a request for the last two paragraphs; if "甲" and "乙" come back,
   * ["一", "", "甲", "乙"] is saved.
   */
  async #translate({ translateId, forceRetranslate }: TranslateStartParams, job: TranslationJob) {
    const chapters = await this.loadBookData()
    for (const [index, chapter] of chapters.entries()) {
      const { id, paragraphs } = chapter
      const stored = (!forceRetranslate && this.stored.textsOf(translateId, id)) || []
      const known = findKnownTexts(chapter, stored)
      // An empty string counts as known, for a block that needs no translation. Only undefined is
      // requested.
      const missing = paragraphs.filter((_, position) => known[position] === undefined)
      // Even with nothing missing, a stored list of another length is saved again, so that it has
      // one text for each paragraph.
      if (missing.length || stored.length !== paragraphs.length) {
        const translated = (await job.translate(missing)).values()
        // With `||` an empty known text would take the next translation and shift all later ones.
        // If fewer translations than requested come back, the rest become empty strings.
        const texts = known.map((text) => text ?? translated.next().value ?? '')
        // Saving after each chapter keeps finished work when a run ends early. Unless
        // retranslation is forced, the next run continues from there.
        await this.stored.save(translateId, [[id, texts]])
      }
      job.setProgress(index + 1, chapters.length)
    }
  }

  #hasStored(translateId: string) {
    // The hyphen ends the id, so that "1" does not match a key that begins with "12-".
    return [...this.stored.contents.keys()].some((key) => key.startsWith(`${translateId}-`))
  }

  #show(params: BookTranslation['params'], mode: ReadingMode | undefined) {
    // One action for both values, so that no reaction runs between them with new parameters and an
    // old mode.
    runInAction(() => {
      this.params = params && { ...params, viewMode: mode }
      this.mode = mode
    })
  }
}

async function extractChapterParagraphs({ path }: LibraryFileRecord): Promise<EpubChapter[]> {
  const chapters: EpubChapter[] = []
  for (const { id, href, content: xml } of (await host.file.epubParse(path)).chapters) {
    const chapter = readEpubChapter({ id, href, xml })
    // Chapters without text are dropped here, so the progress of a run counts only chapters with
    // something to translate.
    if (chapter.paragraphs.length) chapters.push(chapter)
    await yieldToInput()
  }
  return chapters
}

/** Parsing all chapters of a long book takes seconds, so input is handled in between. */
const yieldToInput = () => delay(0)
