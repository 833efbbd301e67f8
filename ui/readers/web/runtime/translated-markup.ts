// Makes translated markup safe. A model wrote it, and any comment on the page can influence the model. It is inserted
// into a site where the user may be signed in, so it is parsed without running anything, and rebuilt only from elements
// and attributes that the original block had.

/** These elements run, load or style something, or contain text that is not for reading. */
const DROPPED_TAGS = new Set([
  ...['script', 'style', 'noscript', 'template', 'iframe', 'frame', 'object', 'embed'],
  ...['base', 'link', 'meta', 'animate', 'set'],
])
/** The values of these attributes are text, which a translation changes. */
const TEXT_ATTRIBUTES = new Set(['alt', 'title', 'aria-label'])

/** For each kind of element in the original, the attributes that it had there. */
type Allowed = Map<string, Set<string>>

export function buildTranslatedNodes(markup: string, original: Node[]): DocumentFragment {
  const fragment = document.createDocumentFragment()
  copyChildren(parseInertly(markup).body, fragment, listAllowed(original))
  return fragment
}

function parseInertly(markup: string): Document {
  const html = `<!doctype html><body>${markup}`
  // Under a site's Trusted Types policy `DOMParser` throws; older browsers have nothing else.
  const { parseHTML } = Document as { parseHTML?(html: string, options: { sanitizer: object }): Document }
  return parseHTML?.(html, { sanitizer: {} }) ?? new DOMParser().parseFromString(html, 'text/html')
}

function listAllowed(original: Node[]): Allowed {
  const allowed: Allowed = new Map()
  const tops = original.filter((node) => node instanceof Element)
  for (const element of tops.flatMap((top) => [top, ...top.querySelectorAll('*')])) {
    const attributes = allowed.get(kindOf(element)) ?? new Set()
    for (const attribute of element.attributes) if (isCopyable(attribute)) attributes.add(keyOf(attribute))
    allowed.set(kindOf(element), attributes)
  }
  return allowed
}

function copyChildren(source: Element, target: ParentNode, allowed: Allowed) {
  for (const node of source.childNodes) {
    if (node instanceof Text) target.append(node.data)
    if (!(node instanceof Element) || DROPPED_TAGS.has(node.localName)) continue
    const attributes = allowed.get(kindOf(node))
    const parent = attributes ? target.appendChild(copyElement(node, attributes)) : target
    copyChildren(node, parent, allowed)
  }
}

function copyElement(element: Element, allowedAttributes: Set<string>): Element {
  const copy = document.createElementNS(element.namespaceURI, element.localName)
  for (const attribute of element.attributes) {
    if (allowedAttributes.has(keyOf(attribute))) copy.setAttributeNode(document.importNode(attribute))
  }
  return copy
}

const isCopyable = ({ name, value }: Attr) =>
  !name.startsWith('on') && !name.startsWith('data-sivu-') && URL.parse(value)?.protocol !== 'javascript:'

const kindOf = ({ namespaceURI, localName }: Element) => `${namespaceURI} ${localName}`

const keyOf = ({ name, value }: Attr) => (TEXT_ATTRIBUTES.has(name) ? name : `${name}=${value}`)
