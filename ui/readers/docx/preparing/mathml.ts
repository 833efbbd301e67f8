// Turns a formula of a Word file into MathML. The file's markup is described in ISO 29500, "Office Math".

const MATH_NS = 'http://www.w3.org/1998/Math/MathML'

type Content = Element | string

/**
 * The namespace is needed for the browser to lay the element out as mathematics. The elements
 * belong to the global `document`, not to the XML document that the formula comes from.
 */
const make = (name: string, attributes: Record<string, string>, ...content: Content[]): Element => {
  const element = document.createElementNS(MATH_NS, name)
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value)
  element.append(...content)
  return element
}

/** Takes an `oMath` or an `oMathPara`. */
export function toMathML(source: Element): Element {
  // Only direct `oMath` children of a paragraph count. A single `oMath` is treated as a list of
  // one, so both kinds take the same path below.
  const formulas = source.localName === 'oMathPara' ? childrenOf(source, 'oMath') : [source]
  const isBlock = source.localName === 'oMathPara'
  const lines = formulas.map(row)
  // Several formulas become a table with one cell in each row, which puts them on lines of their
  // own. One formula needs no table.
  const content = lines.length > 1 ? [rows(lines.map((line) => [line]))] : lines
  return make('math', isBlock ? { display: 'block' } : {}, ...content)
}

/** How each structure is converted. For a structure that is not listed, only its content is converted. */
const converters: Record<string, (source: Element) => Content[]> = {
  r: run,
  f: fraction,
  // The script elements of MathML tell their children apart by position and need an exact number
  // of them. `part` returns one `mrow` however much or little the file has, so base and scripts
  // can't slip into each other's place.
  sSup: (source) => [make('msup', {}, part(source, 'e'), part(source, 'sup'))],
  sSub: (source) => [make('msub', {}, part(source, 'e'), part(source, 'sub'))],
  sSubSup: (source) => [make('msubsup', {}, part(source, 'e'), part(source, 'sub'), part(source, 'sup'))],
  // What follows `mprescripts` is drawn in front of the base, the lower script first.
  sPre: (source) => [
    make(
      'mmultiscripts',
      {},
      part(source, 'e'),
      make('mprescripts', {}),
      part(source, 'sub'),
      part(source, 'sup'),
    ),
  ],
  limLow: (source) => [make('munder', {}, part(source, 'e'), part(source, 'lim'))],
  limUpp: (source) => [make('mover', {}, part(source, 'e'), part(source, 'lim'))],
  // U+2061 is the invisible sign for applying a function. It tells "sin x" from a product.
  func: (source) => [part(source, 'fName'), operator('\u2061'), part(source, 'e')],
  rad: radical,
  nary: largeOperator,
  d: delimiters,
  acc: accent,
  bar: bar,
  groupChr: groupCharacter,
  borderBox: (source) => [make('mrow', { style: 'border: 1px solid; padding: 0.2em' }, part(source, 'e'))],
  phant: phantom,
  // Each `mr` is a row of the matrix and each `e` in it a cell.
  m: (source) => [rows(childrenOf(source, 'mr').map((line) => childrenOf(line, 'e').map(row)))],
  // Here each `e` is a whole equation, so it becomes a row with a single cell.
  eqArr: (source) => [rows(childrenOf(source, 'e').map((line) => [row(line)]))],
}

/**
 * Elements whose names end in "Pr" hold properties, which the converters read through `property`.
 * They are no content of their own. A name without a converter falls through to its children, so a
 * formula in an unknown structure is still found.
 */
const convert = (source: Element): Content[] => {
  if (source.localName.endsWith('Pr')) return []
  return (converters[source.localName] ?? contentOf)(source)
}

/**
 * Visits elements only. Text gets into the result through `run` alone, so white space between the
 * elements of the file is ignored.
 */
const contentOf = (source: Element): Content[] => [...source.children].flatMap(convert)

/**
 * A missing element gives an empty `mrow` rather than nothing, which keeps the number of arguments
 * right for the caller.
 */
const row = (source: Element | undefined): Element => make('mrow', {}, ...(source ? contentOf(source) : []))

/**
 * Looks at direct children only. The `e` of a fraction nested in a base is therefore not mistaken
 * for the base.
 */
const part = (source: Element, name: string) => row(childrenOf(source, name)[0])

const childrenOf = (source: Element, name: string) =>
  [...source.children].filter(({ localName }) => localName === name)

/**
 * Returns the value of a property such as `<m:dPr><m:begChr m:val="["/></m:dPr>`, or "" for an element without a value.
 */
function property(source: Element, name: string): string | undefined {
  // The name of the properties element differs by structure, such as `dPr` or `naryPr`, so it is
  // found by its ending.
  const properties = [...source.children].find(({ localName }) => localName.endsWith('Pr'))
  const found = properties && childrenOf(properties, name)[0]
  // Callers depend on the difference between undefined, for a missing element, and "", for one
  // without a value. `delimiters` uses `??` to keep "", while `largeOperator` uses `||` to replace
  // both by a default.
  return found && (found.getAttributeNS(found.namespaceURI, 'val') ?? '')
}

/** Returns whether a switch is on. A switch without a value is on. */
function isOn(source: Element, name: string): boolean {
  const value = property(source, name)
  return value !== undefined && !['0', 'off', 'false'].includes(value)
}

const operator = (sign: string, attributes: Record<string, string> = {}) => make('mo', attributes, sign)

/**
 * Takes rows of cells: [[a], [b]] is one column with two rows.
 */
const rows = (lines: Element[][]) =>
  make('mtable', {}, ...lines.map((cells) => make('mtr', {}, ...cells.map((cell) => make('mtd', {}, cell)))))

/**
 * The order of the alternatives matters, since the last one takes any character. "3,14" stays one
 * number, but in "3." the point is a token of its own. A letter keeps its combining marks, and the
 * `u` flag keeps characters beyond 16 bits whole.
 */
const TOKENS = /\d+(?:[.,]\d+)*|\p{L}\p{M}*|\s+|./gsu

/**
 * Converts text. Each letter is a variable of its own, unless the file says that the letters are upright, as in "sin".
 */
function run(source: Element): Content[] {
  // The pieces are joined before they are cut into tokens, so a number that is spread over several
  // `t` elements stays whole.
  const text = childrenOf(source, 't')
    .map(({ textContent }) => textContent)
    .join('')
  // MathML trims spaces at the ends of a text, which would join "if " to the next letter. A
  // no-break space is kept.
  if (isOn(source, 'nor')) return [make('mtext', {}, text.replace(/^ | $/g, '\u00a0'))]
  const [style, script] = [property(source, 'sty'), property(source, 'scr')]
  const variant = mathVariant(style, script)
  // Only a text made entirely of two or more letters is one name. "sin2" fails the test and is cut
  // into tokens below, each letter upright.
  if (style === 'p' && /^\p{L}{2,}$/u.test(text)) return [make('mi', {}, text)]
  return (text.match(TOKENS) ?? []).map((token) => {
    if (/^\d/.test(token)) return make('mn', {}, styled(token, variant))
    // A browser draws an `mi` with a single letter in italics unless `mathvariant` says otherwise.
    if (/^\p{L}/u.test(token))
      return make('mi', style === 'p' ? { mathvariant: 'normal' } : {}, styled(token, variant))
    if (/^\s/.test(token)) return make('mspace', { width: '0.25em' })
    // Word stores the typed hyphen and draws a minus.
    return token === '-' ? operator('−', { 'data-source': token }) : operator(token)
  })
}

type Variant = 'bold' | 'bolditalic' | 'double-struck' | 'script' | 'fraktur'

/**
 * The script wins over the style: a bold double-struck letter is just double-struck. Any other
 * script leaves the choice to the style.
 */
function mathVariant(style: string | undefined, script: string | undefined): Variant | undefined {
  if (script === 'double-struck' || script === 'script' || script === 'fraktur') return script
  return style === 'b' ? 'bold' : style === 'bi' ? 'bolditalic' : undefined
}

/** The code points of "A", "a" and "0" in each alphabet. Browsers offer no other way to draw these letters. */
const ALPHABETS: Record<Variant, [upper: number, lower: number, digits?: number]> = {
  bold: [0x1d400, 0x1d41a, 0x1d7ce],
  bolditalic: [0x1d468, 0x1d482],
  'double-struck': [0x1d538, 0x1d552, 0x1d7d8],
  script: [0x1d49c, 0x1d4b6],
  fraktur: [0x1d504, 0x1d51e],
}

/** These letters were in Unicode before the alphabets, which have gaps in their places. */
const EARLIER_LETTERS: Partial<Record<Variant, Record<string, string>>> = {
  'double-struck': { C: 'ℂ', H: 'ℍ', N: 'ℕ', P: 'ℙ', Q: 'ℚ', R: 'ℝ', Z: 'ℤ' },
  script: { B: 'ℬ', E: 'ℰ', F: 'ℱ', H: 'ℋ', I: 'ℐ', L: 'ℒ', M: 'ℳ', R: 'ℛ', e: 'ℯ', g: 'ℊ', o: 'ℴ' },
  fraktur: { C: 'ℭ', H: 'ℌ', I: 'ℑ', R: 'ℜ', Z: 'ℨ' },
}

function styled(text: string, variant: Variant | undefined): string {
  if (!variant) return text
  const [upper, lower, digits] = ALPHABETS[variant]
  // Only basic Latin letters and digits are mapped. Greek letters, for example, stay as they are.
  return text.replace(/[A-Za-z0-9]/g, (sign) => {
    // This comes before the calculation, which would hit a gap: script "B" would be 0x1d49c + 1 =
    // 0x1d49d, a code point without a character.
    const earlier = EARLIER_LETTERS[variant]?.[sign]
    if (earlier) return earlier
    const code = sign.charCodeAt(0)
    // Bold "2" is 0x1d7ce + 0x32 - 0x30 = 0x1d7d0. An alphabet without digits leaves them
    // unchanged.
    if (/\d/.test(sign)) return digits ? String.fromCodePoint(digits + code - 0x30) : sign
    return String.fromCodePoint(/[A-Z]/.test(sign) ? upper + code - 0x41 : lower + code - 0x61)
  })
}

function fraction(source: Element): Content[] {
  const [above, below] = [part(source, 'num'), part(source, 'den')]
  const type = property(source, 'type')
  // Linear and skewed fractions are both written on one line with a slash.
  if (type === 'lin' || type === 'skw') return [above, operator('/'), below]
  // Without its line the fraction only stacks two parts, as in a binomial coefficient.
  return [make('mfrac', type === 'noBar' ? { linethickness: '0' } : {}, above, below)]
}

function radical(source: Element): Content[] {
  const degree = part(source, 'deg')
  // `part` returns an `mrow` even for a missing degree, so its children have to be counted.
  const hasDegree = !isOn(source, 'degHide') && degree.childNodes.length > 0
  return [hasDegree ? make('mroot', {}, part(source, 'e'), degree) : make('msqrt', {}, part(source, 'e'))]
}

/** Sums, products and integrals with their limits. */
function largeOperator(source: Element): Content[] {
  // `movablelimits` is off so that the browser doesn't move stacked limits beside the sign in a
  // formula within a line.
  const sign = operator(property(source, 'chr') || '∫', { largeop: 'true', movablelimits: 'false' })
  const below = isOn(source, 'subHide') ? undefined : part(source, 'sub')
  const above = isOn(source, 'supHide') ? undefined : part(source, 'sup')
  const isStacked = property(source, 'limLoc') === 'undOvr'
  // The order is: only below, only above, both. Line by line the index follows it: with `subHide`
  // on, `below` is undefined and one limit remains, so index 1 gives `msup`.
  const names = isStacked ? ['munder', 'mover', 'munderover'] : ['msub', 'msup', 'msubsup']
  const limits = [below, above].filter((limit) => limit !== undefined)
  const name = names[limits.length === 2 ? 2 : below ? 0 : 1] ?? 'mrow'
  return [limits.length ? make(name, {}, sign, ...limits) : sign, part(source, 'e')]
}

function delimiters(source: Element): Content[] {
  // An empty value means that there is no sign at this place, so only a missing property gets the
  // default.
  const [opening, separator, closing] = [
    property(source, 'begChr') ?? '(',
    property(source, 'sepChr') ?? '|',
    property(source, 'endChr') ?? ')',
  ]
  const bracket = (sign: string, form: string) =>
    sign ? [operator(sign, { form, stretchy: 'true', fence: 'true' })] : []
  // The index is 0 for the first part, so separators stand only between parts.
  const parts = childrenOf(source, 'e').flatMap((one, index) => [
    ...(index && separator ? [operator(separator, { stretchy: 'true' })] : []),
    row(one),
  ])
  return [make('mrow', {}, ...bracket(opening, 'prefix'), ...parts, ...bracket(closing, 'postfix'))]
}

/** The file gives accents as combining characters, which browsers draw beside the letter instead of above it. */
const ACCENTS: Record<string, string> = {
  '\u0300': '`',
  '\u0301': '´',
  '\u0302': '^',
  '\u0303': '~',
  '\u0304': '¯',
  '\u0305': '¯',
  '\u0306': '˘',
  '\u0307': '˙',
  '\u0308': '¨',
  '\u030c': 'ˇ',
  '\u20d1': '⇀',
  '\u20d6': '←',
  '\u20d7': '→',
  '\u20db': '⃛',
  '\u20e1': '↔',
  '‾': '¯',
}

function accent(source: Element): Content[] {
  // A missing or empty sign means a circumflex. Signs that `ACCENTS` doesn't list are used as they
  // are.
  const sign = property(source, 'chr') || '\u0302'
  return [make('mover', { accent: 'true' }, part(source, 'e'), operator(ACCENTS[sign] ?? sign))]
}

function bar(source: Element): Content[] {
  const line = operator('¯', { stretchy: 'true' })
  return property(source, 'pos') === 'top'
    ? [make('mover', { accent: 'true' }, part(source, 'e'), line)]
    : [make('munder', { accentunder: 'true' }, part(source, 'e'), operator('_', { stretchy: 'true' }))]
}

function groupCharacter(source: Element): Content[] {
  const sign = operator(property(source, 'chr') || '⏟', { stretchy: 'true' })
  return [make(property(source, 'pos') === 'top' ? 'mover' : 'munder', {}, part(source, 'e'), sign)]
}

function phantom(source: Element): Content[] {
  // A phantom without the property is shown, although `isOn` alone would call a missing switch
  // off. When hidden, `mphantom` still keeps the space of its content.
  const isShown = property(source, 'show') === undefined || isOn(source, 'show')
  return [isShown ? part(source, 'e') : make('mphantom', {}, part(source, 'e'))]
}
