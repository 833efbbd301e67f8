import type { RichTextDocument } from '../rich-text'
import type { OutsideChangeListener } from './editor/edited-text'

/** Passes changes of a text that were made elsewhere to its open editor. */
export class OutsideChanges {
  #listener: OutsideChangeListener | undefined

  listen = (listener: OutsideChangeListener): (() => void) => {
    this.#listener = listener
    return () => {
      if (this.#listener === listener) this.#listener = undefined
    }
  }

  /** Returns false when there is no open editor or its schema refuses the text, which then needs a new editor. */
  apply(before: RichTextDocument, after: RichTextDocument): boolean {
    try {
      this.#listener?.(before, after)
      return this.#listener !== undefined
    } catch (error) {
      console.error('A changed text could not be taken into its editor:', error)
      return false
    }
  }
}
