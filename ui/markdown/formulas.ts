// Formulas in Markdown. Their typesetter and fonts are large, so they are loaded with the first formula.
import { useEffect, useState } from 'react'
import type { Components, Options } from 'react-markdown'
import type { Formula as FormulaComponent } from './formula'
import { madeOnce } from './syntax'

type Formulas = Required<Pick<Options, 'remarkPlugins' | 'rehypePlugins'>> & {
  components: Components
  Formula: typeof FormulaComponent
}

let loaded: Formulas | undefined
let loading: Promise<Formulas> | undefined

/** Returns undefined until the typesetter is loaded. The source of the formulas is shown until then. */
export function useFormulas(areNeeded: boolean): Formulas | undefined {
  const [formulas, setFormulas] = useState(loaded)
  const isMissing = areNeeded && !formulas
  useEffect(() => {
    if (!isMissing) return
    loadFormulas().then(setFormulas, (error) => console.error('Formulas cannot be drawn:', error))
  }, [isMissing])
  return areNeeded ? formulas : undefined
}

export function loadFormulas(): Promise<Formulas> {
  loading ??= load().catch((error) => {
    loading = undefined // The next formula tries again.
    throw error
  })
  return loading
}

async function load(): Promise<Formulas> {
  const [{ default: remarkMath }, { Formula }] = await Promise.all([
    import('remark-math'),
    import('./formula'),
  ])
  loaded = {
    remarkPlugins: [madeOnce(remarkMath), displayBetweenDoubleSigns],
    rehypePlugins: [() => markFormulas],
    components: { [FORMULA]: Formula } as Components,
    Formula,
  }
  return loaded
}

/** The element that stands for a whole formula. Drawn in Markdown's own elements, a formula would have about a hundred. */
const FORMULA = 'tex-formula'

/** Replaces code in the language "math" by formulas. A code block becomes a formula on lines of its own. */
function markFormulas(node: Node) {
  node.children = node.children?.map((child) => {
    const displayMode = child.tagName === 'pre'
    const code = displayMode ? child.children?.[0] : child
    if (code?.tagName === 'code' && [code.properties?.className].flat().includes('language-math')) {
      return { type: 'element', tagName: FORMULA, properties: { displayMode }, children: code.children }
    }
    markFormulas(child)
    return child
  })
}

interface Node {
  type: string
  tagName?: string
  properties?: { className?: unknown; displayMode?: boolean }
  value?: string
  position?: { start: { offset?: number } }
  data?: object
  children?: Node[]
}

/** Puts `$$x$$` on lines of its own. The parser does so only if the dollar signs are on lines of their own. */
function displayBetweenDoubleSigns() {
  const mark = (node: Node, source: string) => {
    if (node.type === 'inlineMath' && source.startsWith('$$', node.position?.start.offset)) {
      node.data = displayed(node.value ?? '')
    }
    for (const child of node.children ?? []) mark(child, source)
  }
  return (tree: Node, file: { value: unknown }) => mark(tree, String(file.value))
}

/** The form of a formula on lines of its own, which the sanitiser lets through. */
const displayed = (value: string) => ({
  hName: 'pre',
  hChildren: [
    {
      type: 'element',
      tagName: 'code',
      properties: { className: ['language-math', 'math-display'] },
      children: [{ type: 'text', value }],
    },
  ],
})
