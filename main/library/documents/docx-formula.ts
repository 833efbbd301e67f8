// Writes a formula of a Word file in one line that a model understands, such as "(a+b)/(2c)" or "√(x^2)".

interface Structure {
  name: string
  parts: { name: string; text: string }[]
  /** The signs that the structure has instead of the usual ones. */
  signs: Record<string, string>
}

/** `part` returns the text of a part by its name, and `all` has the texts of all parts. */
type Write = (part: (name: string) => string, all: string[], signs: Record<string, string>) => string

const group = (text: string) => ([...text].length > 1 ? `(${text})` : text)
const script = (sign: string, text: string) => (text ? sign + group(text) : '')
const withScripts: Write = (part) => part('e') + script('_', part('sub')) + script('^', part('sup'))

/** A structure that is not listed has the text of its parts. */
const WRITERS: Record<string, Write> = {
  f: (part) => `${group(part('num'))}/${group(part('den'))}`,
  ...{ sSup: withScripts, sSub: withScripts, sSubSup: withScripts },
  limLow: (part) => part('e') + script('_', part('lim')),
  limUpp: (part) => part('e') + script('^', part('lim')),
  rad: (part) => `${part('deg') ? `root${group(part('deg'))}` : '√'}(${part('e')})`,
  nary: (part, _, { chr = '∫' }) =>
    `${chr}${script('_', part('sub'))}${script('^', part('sup'))} ${part('e')}`,
  d: (_, all, { begChr = '(', sepChr = '|', endChr = ')' }) => begChr + all.join(sepChr) + endChr,
  func: (_, all) => all.join(' '),
  mr: (_, all) => all.join(' '),
  m: (_, all) => all.join('; '),
  eqArr: (_, all) => all.join('; '),
}

const TAG = /<(\/?)(?:\w+:)?(\w+)\b([^<>]*)>([^<]*)/g

/** References such as "&lt;" stay as they are. */
export function docxFormulaText(xml: string): string {
  const formula: Structure = { name: 'oMath', parts: [], signs: {} }
  const open = [formula]
  for (const [, isClosing, name = '', attributes = '', content = ''] of xml.matchAll(TAG)) {
    const current = open.at(-1) ?? formula
    if (isClosing) {
      if (current === formula) continue
      open.pop()
      if (!current.name.endsWith('Pr')) open.at(-1)?.parts.push({ name: current.name, text: write(current) })
    } else if (attributes.endsWith('/')) {
      const sign = /\bval="([^"]*)"/.exec(attributes)?.[1]
      const owner = open.at(-2) // The sign belongs to the element around the properties.
      if (owner && sign !== undefined) owner.signs[name] = sign
    } else open.push({ name, parts: name === 't' ? [{ name, text: content }] : [], signs: {} })
  }
  return write(formula)
}

function write({ name, parts, signs }: Structure): string {
  const all = parts.map(({ text }) => text)
  const partNamed = (name: string) => parts.find((part) => part.name === name)?.text ?? ''
  return WRITERS[name]?.(partNamed, all, signs) ?? all.join('')
}
