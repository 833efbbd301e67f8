import type { RichTextDocument } from '../rich-text'
import type { OutsideChangeListener } from './editor/edited-text'

/**
 * What became of a change: it is in the editor, it was left out for text that is being typed in the same place, or there
 * is no open editor that supports it, so that the text needs a new one.
 */
type Outcome = 'applied' | 'left out' | 'refused'

/** Passes changes of a text that were made elsewhere to its open editor. */
export class OutsideChanges {
  #listener: OutsideChangeListener | undefined

  listen = (listener: OutsideChangeListener): (() => void) => {
    this.#listener = listener
    return () => {
      if (this.#listener === listener) this.#listener = undefined
    }
  }

  apply(before: RichTextDocument, after: RichTextDocument): Outcome {
    try {
      if (!this.#listener) return 'refused'
      return this.#listener(before, after) ? 'applied' : 'left out'
    } catch (error) {
      console.error('A changed text could not be taken into its editor:', error)
      return 'refused'
    }
  }
}
