import type { Node } from '@tiptap/pm/model'
import { common, createLowlight } from 'lowlight'

const MAX_SHORT_CHARS = 5000 // To colour more than this would be felt with each key.

/** Such code stands in an editor of its own, which draws and colours only the lines in sight. */
export const isLongCode = (node: Node) => node.content.size > MAX_SHORT_CHARS

export interface ColoredPart {
  from: number
  to: number
  className: string
}

const lowlight = createLowlight(common)

/** Empty for a language that is not known here: guessing it takes long and is often wrong. */
export function colorCode(code: string, language: string): ColoredPart[] {
  if (!lowlight.registered(language)) return []
  const parts: ColoredPart[] = []
  let position = 0
  const walk = (nodes: ReturnType<typeof lowlight.highlight>['children'], className: string) => {
    for (const node of nodes) {
      if (node.type === 'element') walk(node.children, [node.properties.className].flat().join(' '))
      if (node.type !== 'text') continue
      const from = position
      position += node.value.length
      if (className) parts.push({ from, to: position, className })
    }
  }
  walk(lowlight.highlight(language, code).children, '')
  return parts
}
