// The search in the cue editor of one recording.
import { isEqual } from 'es-toolkit'
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import { storeMessage } from '../../../common/texts'
import { toast } from '../../../kit'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'
import { shownTranslation } from '../../translating/shown-translation'
import { findCues, replaceInCues, type SearchOptions, searchExpression } from '../edits/cue-search'
import type { CueEditor } from './cue-editor'

interface CueQuery extends SearchOptions {
  readonly text: string
}

export class CueFinder {
  isOpen = false
  query: CueQuery = { text: '', isCaseSensitive: false, isWholeWord: false }
  replacement = ''
  /** The match that was reached last, and the list of matches at that time. */
  reached: { matches: readonly number[]; place: number } = { matches: [], place: 0 }

  readonly #session: MediaSubtitleSession
  readonly #editor: CueEditor
  #isOpening = false

  constructor(session: MediaSubtitleSession, editor: CueEditor) {
    this.#session = session
    this.#editor = editor
    makeObservable(this, {
      isOpen: observableRef,
      query: observableRef,
      replacement: observableRef,
      reached: observableRef,
      expression: computed,
      matches: computed,
    })
  }

  /** The expression that lists highlight. Undefined while the search is closed or empty. */
  get expression(): RegExp | undefined {
    return this.isOpen ? searchExpression(this.query.text.trim(), this.query) : undefined
  }

  /** The indices of the cues that match. */
  get matches(): readonly number[] {
    return findCues(this.#session.shownLists.transcript, shownTranslation(this.#session), this.expression)
  }

  /** The position of the current match among the matches; 0 when the matches have changed. */
  get place(): number {
    return isEqual(this.reached.matches, this.matches) ? this.reached.place : 0
  }

  /** The index of the cue that is the current match. */
  get currentIndex(): number | undefined {
    return this.matches[this.place]
  }

  toggle = () => {
    this.#isOpening = !this.isOpen
    this.#set({ isOpen: !this.isOpen })
  }

  /**
   * Returns true once after each opening, since a search bar that is shown again must not take the focus from
   * elsewhere.
   */
  takeFocus(): boolean {
    const isOpening = this.#isOpening
    this.#isOpening = false
    return isOpening
  }

  setReplacement = (replacement: string) => this.#set({ replacement })

  search = (changes: Partial<CueQuery>) => {
    this.#set({ query: { ...this.query, ...changes } })
    this.move(0)
  }

  /** Moves to another match and wraps around at both ends. */
  move(steps: number) {
    const { matches, place } = this
    if (matches.length)
      this.#set({ reached: { matches, place: (place + steps + matches.length) % matches.length } })
  }

  /** Replaces the search text exactly as typed, including the blanks around it. */
  replaceAll = async () => {
    const expression = searchExpression(this.query.text, this.query)
    if (!expression) return
    const { lists, count } = replaceInCues(this.#session.lists, expression, this.replacement)
    if (!count) toast({ description: storeMessage('sivu597', '未找到匹配项') })
    else if (await this.#editor.change(() => lists, ['sivu598', '替换失败']))
      toast.success(storeMessage('sivu285', '已替换 {{count}} 处匹配项', { count }))
  }

  #set(changes: Partial<Pick<CueFinder, 'isOpen' | 'query' | 'replacement' | 'reached'>>) {
    runInAction(() => Object.assign(this, changes))
  }
}
