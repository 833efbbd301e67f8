// The state of the cue editor of one recording. It outlives the screen, so that undo steps and unsaved input are still
// there after a visit to another tab or document. Unsaved input also survives closing the window.
import { computed, makeObservable, observable, observableRef, reaction, runInAction, when } from 'mobx'
import type { TranscriptItem } from '../../../../base/subtitles/types'
import { textOf } from '../../../../base/values'
import { storeMessage, type TextPair } from '../../../common/texts'
import { toast } from '../../../kit'
import type { MediaLists, MediaSubtitleSession } from '../../session/media-subtitle-session'
import type { MediaSubtitleStore } from '../../session/media-subtitle-store'
import { shownTranslateId } from '../../translating/shown-translation'
import { type CueDraft, deleteCue, insertCueBelow, saveCue, splitCue } from '../edits/cue-edits'
import { CueEditError } from '../edits/cue-lists'
import { stepAfter, stepBefore, stepsOf } from '../edits/edit-steps'
import { type CueForm, readStoredForms, storeForms } from './stored-forms'

const saveFailure: TextPair = ['sivu603', '字幕保存失败']

export class CueEditor {
  form: CueForm | undefined = undefined

  readonly #session: MediaSubtitleSession
  readonly #store: MediaSubtitleStore
  /** Forms with unsaved input that were left for another cue. They open again as they were. */
  readonly #leftForms = observable.map<TranscriptItem['timestamps'], CueForm>({}, { deep: false })

  constructor(session: MediaSubtitleSession, store: MediaSubtitleStore) {
    this.#session = session
    this.#store = store
    makeObservable(this, {
      form: observableRef,
      formIndex: computed,
    })
    when(
      () => session.status === 'ready',
      () => this.#restoreForms(),
    )
  }

  /** The translation that forms edit: the shown one, or else the first. */
  get selectedTranslateId(): string | undefined {
    return shownTranslateId(this.#session) ?? this.#session.translates.keys().next().value
  }

  /** The index of the cue whose form is open, or -1. */
  get formIndex(): number {
    const { form } = this
    return form ? this.#session.transcript.findIndex(({ timestamps }) => timestamps === form.timestamps) : -1
  }

  get draft(): CueDraft {
    const cue = this.#session.transcript[this.formIndex]
    const translation = this.#session.translates.get(this.form?.translateId ?? '')
    return {
      from: cue?.timestamps.from ?? '',
      to: cue?.timestamps.to ?? '',
      text: cue?.text ?? '',
      translatedText: textOf(translation?.[this.formIndex]?.text),
      ...this.form?.typed,
    }
  }

  get canUndo(): boolean {
    return this.#session.isEditable && this.#stepBefore !== undefined
  }

  get canRedo(): boolean {
    return this.#session.isEditable && this.#stepAfter !== undefined
  }

  get canReset(): boolean {
    return this.#session.isEditable && this.#session.baseline.transcript.length > 0
  }

  /** Opens the form of another cue. What was typed into the last form is saved, or that form stays open. */
  openForm = (index: number, caret?: number) => {
    const { form, formIndex, draft } = this
    const { transcript, lists } = this.#session
    if (!transcript[index]) return
    if (!hasTyped(form) || formIndex < 0 || formIndex === index) {
      this.#keep(form)
      this.#setForm(this.#takeForm(transcript[index], caret))
      return
    }
    void this.change(
      () => saveCue(lists, formIndex, draft, form.translateId),
      saveFailure,
      (saved) => saved.transcript[index] && this.#takeForm(saved.transcript[index], caret),
    )
  }

  closeForm = () => this.#setForm(undefined)

  /**
   * Returns the caret's place only once, since a form that scrolls back into view must not take the focus from
   * elsewhere.
   */
  takeCaret(): number | undefined {
    const { form } = this
    if (form?.caret !== undefined) this.#setForm({ ...form, caret: undefined })
    return form?.caret
  }

  type = (fields: Partial<CueDraft>) => {
    const { form } = this
    if (form) this.#setForm({ ...form, typed: { ...form.typed, ...fields } })
  }

  save = async () => {
    if (this.formIndex >= 0 && (await this.#saveForm())) toast.success(storeMessage('sivu602', '字幕已更新'))
  }

  /** Saves what was typed into the open form. Returns false if that failed, which a notice tells. */
  saveTyped = async (): Promise<boolean> =>
    !hasTyped(this.form) || this.formIndex < 0 || (await this.#saveForm())

  /** Splits the cue and opens the form of the second half. */
  split = async (offset: number) => {
    const { formIndex, draft } = this
    if (formIndex < 0) return
    const openSecondHalf = ({ transcript }: MediaLists) => {
      const half = transcript[formIndex + 1]
      return half && this.#formOf(half, 0)
    }
    const split = () => splitCue(this.#session.lists, formIndex, draft, offset)
    if (await this.change(split, ['sivu607', '切割字幕失败'], openSecondHalf))
      toast.success(storeMessage('sivu606', '已按当前位置切割字幕'))
  }

  insertBelow = (index: number) =>
    this.change(
      () => insertCueBelow(this.#session.lists, index, storeMessage('sivu594', '请填写字幕')),
      saveFailure,
    )

  delete = (index: number) => {
    const isInForm = index === this.formIndex
    return this.change(
      () => deleteCue(this.#session.lists, index),
      saveFailure,
      () => (isInForm ? undefined : this.form),
    )
  }

  undo = () => this.#goTo(this.#stepBefore)
  redo = () => this.#goTo(this.#stepAfter)

  /** Takes back all changes made in the editor. This is a step too, which can be undone. */
  reset = async () => {
    const { transcript, translates } = this.#session.baseline
    // Steps are told apart by their lists, and the baseline's own lists are the first step already.
    const copy = () => ({ transcript: [...transcript], translates: new Map(translates) })
    if (await this.change(copy, saveFailure)) toast.success(storeMessage('sivu608', '已恢复到初始字幕'))
  }

  /**
   * Changes the lists in one undo step and shows them at once. If they can't be stored, everything is restored,
   * including what was typed into the form. Returns whether the change is stored.
   */
  async change(
    edit: () => MediaLists,
    failure: TextPair,
    nextForm: (lists: MediaLists) => CueForm | undefined = () => this.form,
  ): Promise<boolean> {
    const { form } = this
    const { file, lists: before } = this.#session
    try {
      const stored = this.#store.changeLists(file, edit(), { isEditorStep: true })
      const { lists } = this.#session
      if (lists !== before) this.#setForm(nextForm(lists))
      await stored
      return true
    } catch (error) {
      if (this.form !== form && hasTyped(this.form)) this.#keep(form)
      else this.#setForm(form)
      if (error instanceof CueEditError)
        toast.error(storeMessage(...error.title), error.details && storeMessage(...error.details))
      else toast.error(storeMessage(...failure), error)
      return false
    }
  }

  #saveForm(): Promise<boolean> {
    const { form, formIndex, draft } = this
    const save = () => saveCue(this.#session.lists, formIndex, draft, form?.translateId)
    return this.change(save, saveFailure, () => undefined)
  }

  async #goTo(step: MediaLists | undefined) {
    if (!step) return
    const { file, translates } = this.#session
    const translateId = [...step.translates.keys()].find((id) => !translates.has(id))
    try {
      await this.#store.changeLists(file, step, { isEditorStep: true })
      // Jobs that remove a translation also switch to the original text.
      if (translateId && !shownTranslateId(this.#session))
        await this.#store.persistSubtitleState(file, { subtitleMode: 'bilingual', translateId })
    } catch (error) {
      toast.error(storeMessage(...saveFailure), error)
    }
  }

  get #stepBefore(): MediaLists | undefined {
    return stepBefore(stepsOf(this.#session), this.#session.lists)
  }

  get #stepAfter(): MediaLists | undefined {
    return stepAfter(stepsOf(this.#session), this.#session.lists)
  }

  #formOf({ timestamps, text }: TranscriptItem, caret = text.length): CueForm {
    return { timestamps, caret, translateId: this.selectedTranslateId, typed: {} }
  }

  /** Returns the form that was left for another cue, or a new one. */
  #takeForm(cue: TranscriptItem, caret?: number): CueForm {
    const form = this.#formOf(cue, caret)
    const left = this.#leftForms.get(cue.timestamps)
    runInAction(() => this.#leftForms.delete(cue.timestamps))
    return left ? { ...left, caret: form.caret } : form
  }

  #keep(form: CueForm | undefined) {
    if (hasTyped(form)) runInAction(() => this.#leftForms.set(form.timestamps, form))
  }

  #restoreForms() {
    const { fileId, transcript } = this.#session
    const [form, ...leftForms] = readStoredForms(fileId, transcript)
    for (const left of leftForms) this.#keep(left)
    if (form) this.#setForm(form)
    reaction(
      () => [this.form, ...this.#leftForms.values()].filter(hasTyped),
      (forms) => storeForms(fileId, forms),
    )
  }

  #setForm(form: CueForm | undefined) {
    runInAction(() => {
      this.form = form
    })
  }
}

const hasTyped = (form: CueForm | undefined): form is CueForm => Object.keys(form?.typed ?? {}).length > 0
