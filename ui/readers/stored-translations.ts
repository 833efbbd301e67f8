// The stored translations of a book or a Word file. They are stored in units, which are the chapters of a book and the
// paragraphs of a Word file.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { z } from 'zod/mini'
import { storeMessage } from '../common/texts'
import type { LibraryFileRecord } from '../common/types'
import { toast } from '../kit'
import type { Translates, TranslatesStore } from '../library'

const storedUnit = z.array(z.object({ text: z.string() }))

export const unitKey = (translateId: string, unitId: string) => `${translateId}-${unitId}`

export class StoredTranslations {
  /** The stored translations, including those that another program has written. */
  contents: Translates = new Map()

  readonly #file: LibraryFileRecord
  readonly #store: TranslatesStore
  readonly #stopListening: () => void

  constructor(file: LibraryFileRecord, store: TranslatesStore) {
    this.#file = file
    this.#store = store
    makeObservable(this, { contents: observableRef })
    this.#stopListening = store.onChange(file, (contents) => this.#show(contents))
  }

  /**
   * Rejects if the translations cannot be read. The document can still be read without them, but a translation should
   * not start, because it could not be stored.
   */
  async load() {
    this.#show(await this.#store.read(this.#file))
  }

  /** Returns undefined if the unit has no usable entry. */
  textsOf(translateId: string, unitId: string): string[] | undefined {
    const unit = this.contents.get(unitKey(translateId, unitId))
    return unit ? storedUnit.safeParse(unit).data?.map(({ text }) => text) : undefined
  }

  /** Stores the texts of some units, by their ids, in one write. */
  async save(translateId: string, units: Iterable<readonly [unitId: string, texts: string[]]>) {
    const entries = [...units].map(([id, texts]) => [unitKey(translateId, id), texts.map(toEntry)] as const)
    await this.#store.add(this.#file, new Map(entries), () => this.contents)
  }

  /** Never rejects. The user is notified of a failure. */
  async delete(keys: string[]) {
    try {
      await this.#store.change(this.#file, (contents) => {
        for (const key of keys) contents.delete(key)
      })
    } catch (error) {
      console.error('A translation was not deleted:', error)
      toast({ title: storeMessage('sivu243', '保存失败'), variant: 'destructive' })
    }
  }

  dispose() {
    this.#stopListening()
  }

  #show(contents: Translates) {
    runInAction(() => {
      this.contents = contents
    })
  }
}

const toEntry = (text: string) => ({ text })
