// Formulas in Markdown. Their typesetter and fonts are large, so they are loaded with the first formula.
import type { CompileContext, Token } from 'mdast-util-from-markdown'
import { useEffect, useState } from 'react'
import type { Components, Options } from 'react-markdown'
import { formulaSyntax } from '../common/formula-syntax'
import { copyFormulaSources } from './copied-formulas'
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
  const { Formula } = await import('./formula')
  document.addEventListener('copy', copyFormulaSources)
  loaded = {
    remarkPlugins: [madeOnce(readFormulas)],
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
  if (!node.children) return // Others tell by this field whether a node can have children.
  node.children = node.children.map((child) => {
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
  children?: Node[]
}

/** Adds the syntax of formulas to the parser. */
function readFormulas(this: { data(): unknown }) {
  Object.assign(this.data() as object, {
    micromarkExtensions: [formulaSyntax],
    fromMarkdownExtensions: [{ enter: { formula: addFormula }, exit: { formula: endFormula } }],
  })
}

/** Adds a formula in the form that the sanitiser lets through. */
function addFormula(this: CompileContext, token: Token) {
  const source = this.sliceSerialize(token).trim()
  const isDisplayed = source.startsWith('$$')
  const value = source.replace(/^\$+\s*|\s*\$+$/g, '')
  const className = ['language-math', isDisplayed ? 'math-display' : 'math-inline']
  const children = [{ type: 'text' as const, value }]
  const code = { type: 'element' as const, tagName: 'code', properties: { className }, children }
  const data = isDisplayed
    ? { hName: 'pre', hChildren: [code] }
    : { hName: 'code', hProperties: { className }, hChildren: children }
  this.enter({ type: 'formula', value, data }, token)
}

function endFormula(this: CompileContext, token: Token) {
  this.exit(token)
}
