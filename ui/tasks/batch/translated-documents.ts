/*
 * Keeps the translations of checked files in memory and answers from there whether a task would
 * repeat work or lose pages. The answers never start a read: until check has read a file, it is
 * treated as having no translations. The map is observable, so observers that have asked about a
 * file update when its translations arrive.
 */
import { observable, runInAction } from 'mobx'
import { JobLimit } from '../../../base/job-limit'
import { textOf } from '../../../base/values'
import type { LibraryFileRecord, OpenRecord } from '../../common/types'
import {
  arePagesTranslated,
  losesOtherPages,
  type Translates,
  type TranslatesStore,
  translatedFilesIn,
} from '../../library'

const MAX_READS = 8

/** Knows which PDFs are translated, as far as they have been checked. */
export class TranslatedDocuments {
  readonly #translations = observable.map<string, Translates>([], { deep: false })
  /**
   * All calls of check share this one limit, so overlapping checks do not each get their own 8
   * reads.
   */
  readonly #reads = new JobLimit(MAX_READS)

  constructor(private readonly store: Pick<TranslatesStore, 'read'>) {}

  /** With the config of a translate task, only translations that the task would repeat count. */
  isTranslated({ fileId, pagesCount }: LibraryFileRecord, config?: OpenRecord): boolean {
    const translates = this.#translations.get(fileId)
    if (!translates || !config) return Boolean(translates && translatedFilesIn(translates).length)
    const chosen = { targetLang: textOf(config.targetLang), pageRange: textOf(config.pageRange) }
    // A page count that is missing, zero or not a number becomes undefined, since NaN and 0 are
    // both falsy.
    return arePagesTranslated(translates, chosen, Number(pagesCount) || undefined)
  }

  losesPages({ fileId }: LibraryFileRecord, config: OpenRecord): boolean {
    const chosen = { translateId: textOf(config.translateId), pageRange: textOf(config.pageRange) }
    return losesOtherPages(this.#translations.get(fileId) ?? new Map(), chosen)
  }

  async check(files: readonly LibraryFileRecord[]) {
    await Promise.all(files.map((file) => this.#reads.run(() => this.#read(file))))
  }

  /**
   * Catches its own errors, so that one unreadable file does not reject the Promise.all in check.
   * An earlier entry of that file stays.
   */
  async #read(file: LibraryFileRecord) {
    try {
      const translates = await this.store.read(file)
      runInAction(() => this.#translations.set(file.fileId, translates))
    } catch (error) {
      console.warn(`The translations of ${file.path} cannot be read:`, error)
    }
  }
}
