// The translations of one converted document: those that are stored, the one that is shown, and the one being made.
import { action, makeObservable, observable, observableRef, runInAction } from 'mobx'
import type { DocumentPlace } from '../../../bridge/records'
import type { Stores } from '../../common/inject'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import {
  type ReadingMode,
  type TranslateStartParams,
  type TranslateViewParams,
  type TranslationJob,
  TranslationRun,
} from '../../translation'
import type { PanelItem } from './model/parse-item'
import {
  applyUnitTranslation,
  collectTranslationUnits,
  type ItemTranslations,
  matchStoredRecords,
  type ParseTranslationUnit,
  toStoredRecords,
} from './model/translation-records'

export type ShownTranslation = Partial<TranslateStartParams> & TranslateViewParams

export class ParsedTranslations {
  /** The stored records by `translateId`. */
  translateContents: ReadonlyMap<string, unknown> = new Map()
  /** Undefined until a translation is started or chosen. */
  translateParams: ShownTranslation | undefined = undefined
  /** Observable entry by entry, so that a result redraws only its own item. */
  shown: ItemTranslations = observable.map([], { deep: false })
  readonly run: TranslationRun

  readonly #store: Stores['translatesStore']
  #place: DocumentPlace = { path: '' }
  #items: PanelItem[] = []
  /** The positions of the items that the run translates. */
  #requested = new Set<number>()

  constructor({ translateService, translatesStore }: Pick<Stores, 'translateService' | 'translatesStore'>) {
    this.#store = translatesStore
    this.run = new TranslationRun(translateService)
    makeObservable(this, {
      translateContents: observableRef,
      translateParams: observableRef,
      shown: observableRef,
      setItems: action,
      switchView: action,
      setViewMode: action,
    })
  }

  get viewMode(): ReadingMode {
    return this.translateParams?.viewMode ?? 'original'
  }

  isWaiting(position: number): boolean {
    return this.run.isRunning && !this.shown.has(position) && this.#requested.has(position)
  }

  setItems(items: PanelItem[]) {
    this.#items = items
    this.#requested = new Set()
    this.#show(this.recordsOf(this.translateParams?.translateId))
  }

  /** Never rejects: the document can be read without its translations. */
  async load(place: DocumentPlace) {
    this.#place = place
    try {
      this.#setStored(await this.#store.read(place))
    } catch (error) {
      console.error('The stored translations cannot be read:', error)
    }
  }

  /** Returns the stored translations of the current items, without results that have only been received. */
  recordsOf(translateId: string | undefined): ItemTranslations {
    const stored = translateId && this.translateContents.get(translateId)
    return stored ? matchStoredRecords(this.#items, stored) : new Map()
  }

  async startTranslate(params: TranslateStartParams) {
    const [place, items] = [this.#place, this.#items]
    const units = collectTranslationUnits(items)
    if (!units.length) return void toast.error(storeMessage('sivu1388', '暂无可翻译的内容'))
    this.#requested = new Set(units.map(({ sourceIndex }) => sourceIndex))
    runInAction(() => {
      this.translateParams = { ...params, viewMode: 'bilingual' }
      this.#show(new Map())
    })
    const outcome = await this.run.start(params, async (job) => {
      await this.#store.read(place) // If the result could not be stored, fail before paying for it.
      const translations = await translateUnits(job, units, this.shown)
      const { translateId } = params
      this.#setStored(
        await this.#store.change(place, (stored) =>
          stored.set(translateId, toStoredRecords(items, translations, stored.get(translateId))),
        ),
      )
    })
    if (outcome !== 'done') return this.#fillFromStored()
    // A conversion during the run has replaced the items that the results were shown under.
    if (items !== this.#items) this.switchView(this.viewMode, this.translateParams)
    toast.success(storeMessage('sivu595', '翻译成功'))
  }

  /** Chooses a stored translation; "original" shows none, and hides the mode switch. */
  switchView(viewMode: ReadingMode, params?: Omit<ShownTranslation, 'viewMode'>) {
    this.translateParams = viewMode === 'original' ? undefined : { ...params, viewMode }
    this.#show(this.recordsOf(this.translateParams?.translateId))
  }

  setViewMode(viewMode: ReadingMode) {
    this.translateParams &&= { ...this.translateParams, viewMode }
  }

  async delete(translateId: string) {
    try {
      this.#setStored(await this.#store.change(this.#place, (stored) => stored.delete(translateId)))
      if (translateId === this.translateParams?.translateId) this.switchView('original')
    } catch (error) {
      toast.error(storeMessage('sivu243', '保存失败'), error)
    }
  }

  dispose() {
    this.run.dispose()
  }

  #show(translations: ItemTranslations) {
    this.shown = observable.map(translations, { deep: false })
  }

  /** After a run that did not finish, shows the earlier translation where no new text has arrived. */
  #fillFromStored() {
    if (this.run.isRunning) return // A newer run has taken over.
    const stored = this.recordsOf(this.translateParams?.translateId)
    runInAction(() => {
      for (const [position, fields] of stored) if (!this.shown.has(position)) this.shown.set(position, fields)
    })
  }

  #setStored(translateContents: ReadonlyMap<string, unknown>) {
    runInAction(() => {
      this.translateContents = translateContents
    })
  }
}

/**
 * Returns the complete translation. Until then, adds received texts to `shown` once a frame. Sends equal texts once.
 */
async function translateUnits(job: TranslationJob, units: ParseTranslationUnit[], shown: ItemTranslations) {
  const unitsByText = new Map<string, ParseTranslationUnit[]>()
  for (const unit of units) unitsByText.set(unit.text, [...(unitsByText.get(unit.text) ?? []), unit])
  const unitsByInput = [...unitsByText.values()]
  const received = new Map<number, string>()
  const unshown = new Map<number, string>()
  const apply = (texts: Iterable<[number, string]>, target: ItemTranslations) => {
    for (const [index, text] of texts)
      for (const unit of unitsByInput[index] ?? []) applyUnitTranslation(unit, target, text)
  }
  const flush = action(() => {
    apply(unshown, shown)
    unshown.clear()
    job.setProgress(received.size, unitsByInput.length)
  })
  const receive = (index: number, text: string) => {
    if (received.get(index) === text) return
    if (!unshown.size) requestAnimationFrame(flush)
    unshown.set(index, text)
    received.set(index, text)
  }
  const texts = await job.translate([...unitsByText.keys()], receive)
  for (const [index, text] of texts.entries()) receive(index, text)
  flush()
  const complete: ItemTranslations = new Map()
  apply(texts.entries(), complete)
  return complete
}
