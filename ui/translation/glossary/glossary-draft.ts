// Edits and saves the glossary of one document for a panel.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { isRecord } from '../../../base/values'
import type { PanelState } from '../../../bridge/records'
import { DelayedSave } from '../../common/delayed-save'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

const SAVE_DELAY_MS = 400

type Glossary = Pick<PanelState, 'glossaryDraft' | 'enabled'>

export interface GlossaryStorage {
  read(): Promise<unknown>
  save(state: PanelState): Promise<unknown>
}

/** The glossary settings with which the current translation was started. */
export interface GlossaryParams {
  glossary?: string
  useGlossary?: boolean
}

export class GlossaryDraft {
  stored: Partial<Glossary> = {}
  /** The user's edits, which win over a stored glossary that is loaded later. */
  edits: Partial<Glossary> = {}
  isExtracting = false
  isLoaded: boolean

  readonly #storage: GlossaryStorage | undefined
  readonly #params: GlossaryParams
  readonly #saving = new DelayedSave(() => this.#save(), SAVE_DELAY_MS)
  #loading: Promise<void> | undefined

  /** Without a storage the draft is neither loaded nor saved. */
  constructor(storage: GlossaryStorage | undefined, params: GlossaryParams) {
    this.#storage = storage
    this.#params = params
    this.isLoaded = !storage
    makeObservable(this, {
      stored: observableRef,
      edits: observableRef,
      isExtracting: observableRef,
      isLoaded: observableRef,
    })
  }

  /**
   * The stored text wins over that of the parameters, since it also holds what was typed after the translation was
   * started.
   */
  get text(): string {
    return this.edits.glossaryDraft ?? (this.stored.glossaryDraft || this.#params.glossary || '')
  }

  get isEnabled(): boolean {
    return this.edits.enabled ?? this.#params.useGlossary ?? this.stored.enabled ?? true
  }

  /** Returns the glossary fields of a request. They are empty for a source that doesn't support a glossary. */
  toParams(isSupported: boolean): Required<GlossaryParams> {
    const useGlossary = isSupported && this.isEnabled
    return { useGlossary, glossary: useGlossary ? this.text.trim() : '' }
  }

  /** Loads the stored glossary once. Never rejects. */
  load(): Promise<void> {
    this.#loading ??= this.#read()
    return this.#loading
  }

  edit(changes: Partial<Glossary>) {
    runInAction(() => {
      this.edits = { ...this.edits, ...changes }
    })
    this.#saving.schedule()
  }

  setExtracting(isExtracting: boolean) {
    runInAction(() => {
      this.isExtracting = isExtracting
    })
  }

  flush = () => this.#saving.flush()

  async #read() {
    try {
      const stored = await this.#storage?.read()
      if (!isRecord(stored)) return
      runInAction(() => {
        this.stored = {
          glossaryDraft: typeof stored.glossaryDraft === 'string' ? stored.glossaryDraft : '',
          enabled: stored.enabled !== false,
        }
      })
      this.#saving.schedule() // Moves a record of an older version into the file, and stores the switch of the parameters.
    } catch (error) {
      console.warn('The glossary was not read:', error)
    } finally {
      runInAction(() => {
        this.isLoaded = true
      })
    }
  }

  async #save() {
    await this.load()
    try {
      await this.#storage?.save({ glossaryDraft: this.text, enabled: this.isEnabled, updatedAt: Date.now() })
    } catch (error) {
      console.error('The glossary was not saved:', error)
      if (Object.keys(this.edits).length) toast.error(storeMessage('sivu243', '保存失败'), error)
    }
  }
}
