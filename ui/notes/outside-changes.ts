import type { RichTextDocument } from '../rich-text'
import type { OutsideChangeListener } from './editor/edited-text'

/** Hands to the open editor what somebody else has stored of its text. */
export class OutsideChanges {
  #listener: OutsideChangeListener | undefined

  listen = (listener: OutsideChangeListener): (() => void) => {
    this.#listener = listener
    return () => {
      if (this.#listener === listener) this.#listener = undefined
    }
  }

  /** Returns false when no editor is there that can hold it: then a new one has to show it. */
  handOver(before: RichTextDocument, after: RichTextDocument): boolean {
    try {
      this.#listener?.(before, after)
      return this.#listener !== undefined
    } catch (error) {
      console.error('A changed text could not be taken into its editor:', error)
      return false
    }
  }
}
