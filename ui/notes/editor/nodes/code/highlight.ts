import type { Node } from '@tiptap/pm/model'
import { common, createLowlight } from 'lowlight'

const MAX_SHORT_CHARS = 5000 // Colouring more than this would delay each key.

/** Long code is shown in an editor of its own, which draws and colours only the visible lines. */
export const isLongCode = (node: Node) => node.content.size > MAX_SHORT_CHARS

export interface ColoredPart {
  from: number
  to: number
  className: string
}

const lowlight = createLowlight(common)

/** Returns no parts for an unknown language, because guessing it takes long and is often wrong. */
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
