// A Word file names fonts that only the machine of its author may have. Its font table says of what kind each one is.

const GENERIC_FAMILIES: Record<string, string> = {
  roman: 'serif',
  swiss: 'sans-serif',
  modern: 'monospace',
  script: 'cursive',
}
/** Some programs use a font for code that they leave out of the table. */
const CODE_FONT = /\bmono\b|\bcode\b|consolas|courier|menlo|monaco|typewriter/
const EAST_ASIAN_CHARSETS = ['80', '81', '86', '88']
const THEME_FONTS = ['--docx-majorHAnsi-font', '--docx-minorHAnsi-font']

/** Puts another name of the same font and a generic family behind each font of the drawn pages. */
export function addFallbackFonts(content: Document, fontTable: Document | undefined) {
  const fallbacks = new Map([...(fontTable?.getElementsByTagNameNS('*', 'font') ?? [])].map(readFont))
  for (const style of stylesIn(content)) {
    for (const property of ['font-family', ...THEME_FONTS]) {
      const families = style.getPropertyValue(property)
      const name = plainName(families.split(',')[0])
      const fallback = fallbacks.get(name) ?? (CODE_FONT.test(name) ? 'monospace' : undefined)
      if (fallback) style.setProperty(property, `${families}, ${fallback}`)
    }
  }
}

function readFont(font: Element): [name: string, fallback: string] {
  const textOf = (name: string) =>
    font.getElementsByTagNameNS('*', name).item(0)?.getAttributeNS(font.namespaceURI, 'val') ?? ''
  // Most East Asian fonts have characters of one width, and are not made for code.
  const isEastAsian = EAST_ASIAN_CHARSETS.includes(textOf('charset'))
  const generic = textOf('family') === 'modern' && isEastAsian ? '' : GENERIC_FAMILIES[textOf('family')]
  const otherNames = textOf('altName').split(',').filter(Boolean)
  const names = otherNames.map((name) => JSON.stringify(name.trim()))
  return [
    plainName(font.getAttributeNS(font.namespaceURI, 'name') ?? ''),
    [...names, generic].filter(Boolean).join(', '),
  ]
}

const plainName = (name = '') => name.replace(/["']/g, '').trim().toLowerCase()

function stylesIn(content: Document): CSSStyleDeclaration[] {
  const rules = [...content.styleSheets].flatMap((sheet) => [...sheet.cssRules])
  const ruleStyles = rules.flatMap((rule) => ('selectorText' in rule ? (rule as CSSStyleRule).style : []))
  const elements = content.querySelectorAll<HTMLElement>('[style*="font-family"]')
  return [...ruleStyles, ...[...elements].map(({ style }) => style)]
}
