// TeX in Markdown. Its typesetter and its fonts are large, so they are loaded with the first formula.
import { useEffect, useState } from 'react'
import type { Options } from 'react-markdown'

type Formulas = Required<Pick<Options, 'remarkPlugins' | 'rehypePlugins'>>

export const mathRendererOptions = {
  strict: false,
  throwOnError: false, // a wrong formula shows its source, and the rest of the text stays
  errorColor: '#cc0000',
  macros: { '\\f': '#1f(#2)' },
}

let loaded: Formulas | undefined
let loading: Promise<Formulas> | undefined

/** Undefined until they have been loaded; then the source of formulas stands in their place. */
export function useFormulas(areNeeded: boolean): Formulas | undefined {
  const [formulas, setFormulas] = useState(loaded)
  const isMissing = areNeeded && !formulas
  useEffect(() => {
    if (!isMissing) return
    loadFormulas().then(setFormulas, (error) => console.error('Formulas cannot be drawn:', error))
  }, [isMissing])
  return areNeeded ? formulas : undefined
}

function loadFormulas(): Promise<Formulas> {
  loading ??= load().catch((error) => {
    loading = undefined // the next formula tries again
    throw error
  })
  return loading
}

async function load(): Promise<Formulas> {
  const [{ default: remarkMath }, { default: rehypeKatex }] = await Promise.all([
    import('remark-math'),
    import('rehype-katex'),
    import('katex/dist/katex.min.css'),
  ])
  loaded = {
    remarkPlugins: [remarkMath, displayBetweenDoubleSigns],
    rehypePlugins: [[rehypeKatex, mathRendererOptions]],
  }
  return loaded
}

interface Node {
  type: string
  value?: string
  position?: { start: { offset?: number } }
  data?: object
  children?: Node[]
}

/** The parser takes `$$x$$` for a formula in the line, unless the signs stand on lines of their own. */
function displayBetweenDoubleSigns() {
  const mark = (node: Node, source: string) => {
    if (node.type === 'inlineMath' && source.startsWith('$$', node.position?.start.offset)) {
      node.data = displayed(node.value ?? '')
    }
    for (const child of node.children ?? []) mark(child, source)
  }
  return (tree: Node, file: { value: unknown }) => mark(tree, String(file.value))
}

/** The form of a formula that has its own lines, which sanitising knows. */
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
