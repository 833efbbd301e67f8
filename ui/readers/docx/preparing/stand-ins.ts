// Content that the renderer cannot draw is removed from the file before the renderer reads it. An empty run marks its
// place, because it is drawn everywhere, also in links.
import { wordElement } from './word-elements'

/** The renderer makes a class of the style's name. */
const STYLE_PREFIX = 'sivu-stand-in-'

export class StandIns {
  readonly #replacements: Element[] = []

  /** Stores the replacement and returns the run for it, which belongs between the other runs of a paragraph. */
  mark(source: Document, replacement: Element): Element {
    const style = STYLE_PREFIX + this.#replacements.length
    this.#replacements.push(replacement)
    const properties = wordElement(source, 'rPr', {}, wordElement(source, 'rStyle', { val: style }))
    return wordElement(source, 'r', {}, properties)
  }

  /** Inserts the replacements into the drawn pages. A page header has its run on every page. */
  insertInto(pages: Document) {
    const className = `docx_${STYLE_PREFIX}`
    for (const run of pages.querySelectorAll(`[class^="${className}"]`)) {
      const replacement = this.#replacements[Number(run.className.slice(className.length))]
      if (!replacement) continue
      run.removeAttribute('class')
      run.append(replacement.cloneNode(true)) // The paragraph's style sets the size of its spans.
    }
  }
}
