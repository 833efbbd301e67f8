// Finds the formulas within a line of text. The raised marks of footnotes count as formulas too, since only the page's
// own glyphs show them well.
import { range, zip } from 'es-toolkit'
import { FUNCTION_NAME, isMathGlyph } from '../layout/formulas'
import type { Line } from '../model'
import type { Character } from './characters'

/**
 * Matches a text of one letter for each character: m is mathematics and M a mathematical operator; o is any other
 * operator, n a digit, p a point or comma, v a letter that may be a variable, f a letter of a function's name, w any
 * other word's. Brackets and blanks stand for themselves.
 */
const FORMULA =
  /(?:f+ ?)?(?:[(nv][(nvp]*(?: ?o ?| (?=M))?)?[mM](?:[mMnv()o]|p(?=[mMn])| (?=[mMo])|(?<=[Mo]) (?=[(nv])|p (?=m[^ ]*\))| ?f+ ?(?=[(mMnv]))*/g
/** Matches the text between "1" and "n" in "1, . . . , n". */
const ELLIPSIS = /^,? ?(?:(?:\. ?){3}|…),? ?$/
const LETTER = /^[\p{Lu}\p{Ll}]/u

const scriptForms = (plain: string, forms: string) => new Map(zip([...plain], [...forms]))
const RAISED = scriptForms(
  '0123456789+−-=()abcdefghijklmnoprstuvwxyz,∗*†‡§¶′',
  '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ᵃᵇᶜᵈᵉᶠᵍʰⁱʲᵏˡᵐⁿᵒᵖʳˢᵗᵘᵛʷˣʸᶻ,∗*†‡§¶′',
)
const LOWERED = scriptForms('0123456789+−-=()aehijklmnoprstuvx,', '₀₁₂₃₄₅₆₇₈₉₊₋₋₌₍₎ₐₑₕᵢⱼₖₗₘₙₒₚᵣₛₜᵤᵥₓ,')

type Range = [start: number, end: number]

/** Returns the ranges of `characters` that are formulas. */
export function findInlineFormulas(characters: readonly Character[], line: Line): Range[] {
  const math = characters.map((_, at) => isMath(characters, at, line))
  if (!math.includes(true)) return []
  const functions = lettersOfFunctions(characters)
  const isLetter = (at: number) => LETTER.test(characters[at]?.text ?? '') && !math[at]
  const classes = characters.map(({ text, glyphs: [glyph] }, at) => {
    if (!glyph) return ' '
    const isScript = shiftOf(characters[at], line) !== 'none'
    if (/^[.,]$/.test(text) && !isScript) return 'p'
    if (math[at]) return /\p{Sm}/u.test(text) && !isScript ? 'M' : 'm'
    if (glyph.font.isMono) return 'w'
    if (functions.has(at)) return 'f'
    if (isLetter(at)) {
      const neighbours = [-1, 1].filter((step) => isLetter(at + step))
      const isPair = neighbours.length === 1 && !isLetter(at + 2 * (neighbours[0] ?? 0))
      return (glyph.font.isItalic ? !neighbours.length || isPair : !neighbours.length && text !== 'a')
        ? 'v'
        : 'w'
    }
    if (/^[=+<>/|]$/.test(text)) return 'o'
    if (/^\d$/.test(text)) return 'n'
    return /^[([]$/.test(text) ? '(' : /^[)\]]$/.test(text) ? ')' : 'w'
  })
  const formulas = Array.from(classes.join('').matchAll(FORMULA), ({ index, 0: found }): Range => {
    // A bracket without its partner belongs to the sentence.
    const surplus = found.split('(').length - found.split(')').length
    const start = index + (surplus > 0 && found.startsWith('(') ? 1 : 0)
    return [start, index + found.replace(surplus < 0 ? /[ (]*\)$/ : /[ (]+$/, '').length]
  })
  return joinLists(
    formulas,
    characters.map(({ text }) => text),
  )
}

function lettersOfFunctions(characters: readonly Character[]): Set<number> {
  const text = characters
    .map((character) => (/^[a-z]$/i.test(character.text) ? character.text : ' '))
    .join('')
  const names = [...text.matchAll(/[a-z]+/gi)].filter(([word]) => FUNCTION_NAME.test(word))
  return new Set(names.flatMap(({ index, 0: name }) => range(index, index + name.length)))
}

/** The members of a list like "{0, 1}" or "1, . . . , n" are one formula. */
function joinLists(formulas: readonly Range[], texts: readonly string[]): Range[] {
  const joined: Range[] = []
  for (const [start, end] of formulas) {
    const last = joined.at(-1)
    const before = texts.slice(...(last ?? [0, 0])).join('')
    const isOpen = before.lastIndexOf('{') > before.lastIndexOf('}')
    const between = texts.slice(last?.[1], start).join('')
    if (last && (ELLIPSIS.test(between) || (isOpen && /^, ?$/.test(between)))) last[1] = end
    else joined.push([start, end])
  }
  return joined
}

/** Writes exponents and indices with Unicode's small characters, and as "^(…)" and "_(…)" where it lacks one. */
export function formulaText(characters: readonly Character[], line: Line): string {
  const runs: { shift: Shift; texts: string[] }[] = []
  for (const character of characters) {
    const shift = shiftOf(character, line)
    if (runs.at(-1)?.shift !== shift) runs.push({ shift, texts: [] })
    runs.at(-1)?.texts.push(character.text)
  }
  const parts = runs.map(({ shift, texts }) => {
    if (shift === 'none') return texts.join('')
    const forms = texts.map((text) => (shift === 'raised' ? RAISED : LOWERED).get(text.normalize('NFKC')))
    if (forms.every(Boolean)) return forms.join('')
    return (shift === 'raised' ? '^' : '_') + (texts.length > 1 ? `(${texts.join('')})` : texts[0])
  })
  return parts.join('')
}

type Shift = 'raised' | 'lowered' | 'none'

function shiftOf(character: Character | undefined, line: Line): Shift {
  const glyph = character?.glyphs[0]
  if (!glyph || glyph.font.hangs || glyph.size > line.size * 0.92) return 'none'
  const shiftEm = (glyph.baseline - line.baseline) / line.size
  if (Math.abs(shiftEm) < (glyph.size > line.size * 0.85 ? 0.2 : 0.1)) return 'none'
  return shiftEm < 0 ? 'raised' : 'lowered'
}

function isMath(characters: readonly Character[], at: number, line: Line): boolean {
  const [glyph, next] = [characters[at]?.glyphs[0], characters[at + 1]]
  if (!glyph?.source || glyph.source.run.isInvisible) return false
  // The plus signs of "C++" may be raised, but are no formula.
  if (
    glyph.text === '+' &&
    [1, 2].some((back) => characters[at - back]?.text === 'C' && /[C+]/.test(characters[at - 1]?.text ?? ''))
  )
    return false
  if (isMathGlyph(glyph)) return true
  if (shiftOf(characters[at], line) === 'none') return false
  // The logo "LaTeX" raises and lowers capitals in front of others.
  return !(/\p{Lu}/u.test(glyph.text) && /\p{Lu}/u.test(next?.text ?? '') && shiftOf(next, line) === 'none')
}
