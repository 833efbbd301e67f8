// Finds and creates elements in the XML of a Word file, whose prefix and namespace depend on the program that wrote it.

/** The elements in document order. The list doesn't change with the document. */
export const elementsOf = (source: Document, name: string): Element[] => [
  ...source.getElementsByTagNameNS('*', name),
]

/** Creates an element of the namespace that Word's own text elements have. */
export function wordElement(
  source: Document,
  name: string,
  attributes: Record<string, string> = {},
  ...content: (Node | string)[]
): Element {
  const { namespaceURI, prefix } = source.documentElement
  const nameOf = (name: string) => (prefix ? `${prefix}:${name}` : name)
  const element = source.createElementNS(namespaceURI, nameOf(name))
  for (const [key, value] of Object.entries(attributes))
    element.setAttributeNS(namespaceURI, nameOf(key), value)
  for (const node of content) element.append(node)
  return element
}

/** Returns the value of an attribute such as `w:val`. */
export const wordAttribute = (element: Element | undefined | null, name: string): string | undefined =>
  element?.getAttributeNS(element.namespaceURI, name) ?? undefined

/** Returns whether the property that the element stands for is on. */
export const isOn = (property: Element): boolean =>
  !['0', 'false', 'off'].includes(wordAttribute(property, 'val') ?? '1')

/** Returns the element for the properties of a paragraph, and adds it if it is missing. */
export function paragraphProperties(paragraph: Element): Element {
  const first = paragraph.firstElementChild
  if (first?.localName === 'pPr') return first
  const properties = wordElement(paragraph.ownerDocument, 'pPr')
  paragraph.prepend(properties)
  return properties
}

/** Replaces an element by its content. It is moved one by one, because a content control can hold the whole document. */
export function unwrap(element: Element) {
  while (element.firstChild) element.before(element.firstChild)
  element.remove()
}
