// Finds and replaces in the text. The search bar and the highlighted matches follow this state.
import { EditorView } from '@codemirror/view'
import { escapeRegExp } from 'es-toolkit'
import { makeAutoObservable, reaction } from 'mobx'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { showMarks, type TextMatch } from './match-marks'
import type { TextDocument } from './text-document'

/** In a longer text the matches are counted but not highlighted. */
export const LARGE_TTS_EDITOR_TEXT_THRESHOLD = 50_000

const NO_MATCHES: readonly TextMatch[] = []

export class TextSearch {
  isOpen = false
  isReplaceOpen = false
  query = ''
  replacement = ''
  /** A counter instead of a flag, so that the field takes the focus again when the bar is already open. */
  focusRequests = 0
  private place = 0

  readonly #document: TextDocument

  constructor(document: TextDocument) {
    this.#document = document
    makeAutoObservable(this, {}, { autoBind: true })
    reaction(
      () => ({ matches: this.isLongText ? NO_MATCHES : this.matches, current: this.current }),
      ({ matches, current }) => document.dispatch({ effects: showMarks(matches, current) }),
      { equals: (a, b) => a.matches === b.matches && a.current === b.current },
    )
  }

  get matches(): readonly TextMatch[] {
    if (!this.query || !this.#document.text.length) return NO_MATCHES
    const pattern = this.#createPattern()
    const text = this.#document.text.toString()
    const matches: TextMatch[] = []
    for (let match = pattern.exec(text); match; match = pattern.exec(text))
      matches.push({ from: match.index, to: pattern.lastIndex })
    return matches
  }

  /** The index of the current match. */
  get current(): number {
    return Math.min(this.place, Math.max(0, this.matches.length - 1))
  }

  get isLongText(): boolean {
    return this.#document.text.length > LARGE_TTS_EDITOR_TEXT_THRESHOLD
  }

  /**
   * Opens the bar and searches for the selected text, unless there is a query already. The field has a single line, so
   * a longer selection is ignored.
   */
  open({ replace = false, selected = '' } = {}) {
    this.isOpen = true
    this.isReplaceOpen = replace
    this.focusRequests++
    const text = selected.trim()
    if (text && !this.query && !text.includes('\n')) this.setQuery(text)
  }

  close() {
    if (!this.isOpen) return
    this.isOpen = false
    this.isReplaceOpen = false
    this.query = ''
    this.replacement = ''
    this.place = 0
    this.#document.focus()
  }

  toggleReplace() {
    this.isReplaceOpen = !this.isReplaceOpen
  }

  setQuery(query: string) {
    this.query = query
    this.moveTo(0)
  }

  setReplacement(replacement: string) {
    this.replacement = replacement
  }

  /** Moves to the next or previous match and wraps around at both ends. */
  step(by: 1 | -1) {
    const { length } = this.matches
    if (length) this.moveTo((this.current + by + length) % length)
  }

  replaceCurrent() {
    const match = this.matches[this.current]
    if (!match) return
    const end = match.from + this.replacement.length
    this.#document.dispatch({ changes: { ...match, insert: this.replacement }, userEvent: 'input.replace' })
    const next = this.matches.findIndex(({ from }) => from >= end)
    this.moveTo(Math.max(0, next))
    this.#document.focus()
  }

  /** Replaces all matches in a single change, since thousands of small ones would take a second. */
  replaceAll() {
    const { matches, current, replacement } = this
    const { from = 0, to = 0 } = matches[current] ?? {}
    const text = this.#document.text.toString().replace(this.#createPattern(), () => replacement)
    const caret = from + current * (replacement.length - (to - from))
    this.#document.replace(text, Math.min(caret, text.length))
    this.close()
    toast.success(
      storeMessage('sivu284', '替换完成'),
      storeMessage('sivu285', '已替换 {{count}} 处匹配项', { count: matches.length }),
    )
  }

  /** Ignores case with a flag, since lower-casing the text would shift the positions after some letters. */
  #createPattern(): RegExp {
    return new RegExp(escapeRegExp(this.query), 'giu')
  }

  private moveTo(index: number) {
    this.place = index
    const match = this.matches[index]
    if (!match) return
    this.#document.dispatch({
      selection: { anchor: match.from, head: match.to },
      effects: EditorView.scrollIntoView(match.from, { y: 'center' }),
    })
  }
}
