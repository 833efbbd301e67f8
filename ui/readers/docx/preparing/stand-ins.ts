// What the renderer can't draw leaves the file before the renderer reads it, and an invisible bookmark marks its place.

const ID_PREFIX = 'sivu-stand-in-'

export class StandIns {
  readonly #replacements: Element[] = []

  /** Returns the bookmark, which belongs between the runs of a paragraph. */
  mark(source: Document, replacement: Element): Element {
    const { namespaceURI, prefix } = source.documentElement
    const nameOf = (name: string) => (prefix ? `${prefix}:${name}` : name)
    const bookmark = source.createElementNS(namespaceURI, nameOf('bookmarkStart'))
    bookmark.setAttributeNS(namespaceURI, nameOf('name'), ID_PREFIX + this.#replacements.length)
    this.#replacements.push(replacement)
    return bookmark
  }

  /** Puts what was replaced into the drawn pages. A page header has its bookmark on every page. */
  insertInto(pages: Document) {
    for (const bookmark of pages.querySelectorAll(`[id^="${ID_PREFIX}"]`)) {
      const replacement = this.#replacements[Number(bookmark.id.slice(ID_PREFIX.length))]
      if (!replacement) continue
      bookmark.removeAttribute('id')
      bookmark.append(replacement.cloneNode(true)) // The paragraph's style sets the size of its spans.
    }
  }
}
