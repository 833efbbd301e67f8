// Content that the renderer cannot draw is removed from the file before the renderer reads it. An invisible bookmark
// marks its place.

const ID_PREFIX = 'sivu-stand-in-'

export class StandIns {
  readonly #replacements: Element[] = []

  /** Stores the replacement and returns the bookmark for it, which belongs between the runs of a paragraph. */
  mark(source: Document, replacement: Element): Element {
    const { namespaceURI, prefix } = source.documentElement
    const nameOf = (name: string) => (prefix ? `${prefix}:${name}` : name)
    const bookmark = source.createElementNS(namespaceURI, nameOf('bookmarkStart'))
    bookmark.setAttributeNS(namespaceURI, nameOf('name'), ID_PREFIX + this.#replacements.length)
    this.#replacements.push(replacement)
    return bookmark
  }

  /** Inserts the replacements into the drawn pages. A page header has its bookmark on every page. */
  insertInto(pages: Document) {
    for (const bookmark of pages.querySelectorAll(`[id^="${ID_PREFIX}"]`)) {
      const replacement = this.#replacements[Number(bookmark.id.slice(ID_PREFIX.length))]
      if (!replacement) continue
      bookmark.removeAttribute('id')
      bookmark.append(replacement.cloneNode(true)) // The paragraph's style sets the size of its spans.
    }
  }
}
