// HTML in sanitised Markdown, such as answers. The parser passes it on as source text, which the sanitiser would remove.
import { defaultSchema } from 'rehype-sanitize'

interface Node {
  type: string
  tagName?: string
  properties?: object
  value?: string
  /** The name of the element whose opening tag this is. */
  opens?: string
  children?: Node[]
}

const FORMATTING = new Set([...(defaultSchema.tagNames ?? []), 'center', 'font', 'mark', 'small', 'u'])
// React throws when these have content, as in `<input>5</input>`.
for (const name of ['img', 'input', 'source']) FORMATTING.delete(name)

const TAG = /(<!--[\s\S]*?-->|<\/?[a-z][^<>]*>)/i

/**
 * Replaces formatting by its elements, without their attributes. All else stays as text: what looks like a tag is often the
 * type in `List<String>`.
 */
export function readHtml(node: Node) {
  if (!node.children) return
  const children: Node[] = []
  for (const child of node.children) {
    readHtml(child)
    if (child.type !== 'raw') children.push(child)
    else for (const part of child.value?.split(TAG) ?? []) addPart(children, part)
  }
  // A block that is split off from its closing tag, or still growing, begins with a tag that isn't closed.
  const isTag = ({ type }: Node) => type === 'raw' && node.type === 'root'
  node.children = children.filter((child) => !isTag(child)).map(toText)
}

function addPart(children: Node[], value: string) {
  if (!value || value.startsWith('<!--') || /^<img\s/i.test(value)) return
  const [, slash, name = ''] = /^<(\/?)([a-z]\w*)[\s/>]/.exec(value) ?? []
  const [, breakName] = /^<([bh]r)[\s/>]/i.exec(value) ?? []
  if (breakName) children.push(elementOf(breakName.toLowerCase()))
  else if (!FORMATTING.has(name)) children.push({ type: 'text', value })
  else {
    const start = slash ? children.findLastIndex(({ opens }) => opens === name) : -1
    const [opening, ...content] = start < 0 ? [] : children.splice(start)
    if (opening) children.push(elementOf(name, content.map(toText)))
    else children.push({ type: 'raw', value, opens: slash ? undefined : name })
  }
}

const elementOf = (tagName: string, children: Node[] = []): Node => ({
  type: 'element',
  tagName,
  properties: {},
  children,
})

const toText = (node: Node): Node => (node.type === 'raw' ? { type: 'text', value: node.value } : node)
