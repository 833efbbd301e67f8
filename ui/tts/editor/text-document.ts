// The text to be read aloud. It outlives its editor, so that the draft is there when the page opens again.
import { history } from '@codemirror/commands'
import { Compartment, EditorState, type Extension, type Text, type TransactionSpec } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { makeObservable, observableRef, runInAction } from 'mobx'
import { matchMarks } from './match-marks'

export class TextDocument {
  /** Replaced with every change. Reading its length costs nothing, its whole text does. */
  text: Text
  /** With the caret and the steps of undo. */
  private state: EditorState
  /** What only a shown editor needs, such as its keys and texts. */
  readonly #viewExtensions = new Compartment()
  /** While the text is shown. */
  #view: EditorView | undefined

  constructor() {
    this.state = EditorState.create({ extensions: [history(), matchMarks, this.#viewExtensions.of([])] })
    this.text = this.state.doc
    makeObservable(this, { text: observableRef })
  }

  get isBlank(): boolean {
    for (const part of this.text.iter()) if (/\S/.test(part)) return false
    return true
  }

  /** One step of undo. */
  replace(text: string, caret = 0) {
    this.dispatch({
      changes: { from: 0, to: this.text.length, insert: text },
      selection: { anchor: caret },
      userEvent: 'input.replace',
    })
  }

  dispatch(change: TransactionSpec) {
    if (this.#view) this.#view.dispatch(change)
    else this.#adopt(this.state.update(change).state)
  }

  /** Returns a function that takes the editor away again. */
  show(parent: HTMLElement, extensions: Extension): () => void {
    this.dispatch({ effects: this.#viewExtensions.reconfigure(extensions) })
    const view = new EditorView({
      parent,
      state: this.state,
      dispatchTransactions: (transactions) => {
        view.update(transactions)
        this.#adopt(view.state)
      },
    })
    this.#view = view
    return () => {
      this.#view = undefined
      view.destroy()
    }
  }

  focus() {
    this.#view?.focus()
  }

  #adopt(state: EditorState) {
    this.state = state
    if (state.doc === this.text) return
    runInAction(() => {
      this.text = state.doc
    })
  }
}
