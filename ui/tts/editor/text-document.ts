// The text to be read aloud. It outlives its editor, so that the draft is still there when the page opens again.
import { history } from '@codemirror/commands'
import { Compartment, EditorState, type Extension, type Text, type TransactionSpec } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { makeObservable, observableRef, runInAction } from 'mobx'
import { matchMarks } from './match-marks'

export class TextDocument {
  /** Replaced with every change. Its length is cheap to read; turning it into a string is not. */
  text: Text
  /** The editor state, which includes the caret and the undo steps. */
  private state: EditorState
  /** Extensions that only a mounted editor needs, such as its keys and labels. */
  readonly #viewExtensions = new Compartment()
  /** Set while the editor is mounted. */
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

  /** Replaces the whole text in one undo step. */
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

  /** Mounts an editor for the text, and returns a function that removes it. */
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
