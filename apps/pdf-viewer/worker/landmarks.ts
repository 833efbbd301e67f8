// Finds the numbered parts on a page to which the text of the document can refer, and the heading of the bibliography.
import type { Rect } from '../../../base/pdf/types'
import { type Letter, toRect } from './letters'
import { rectsOf } from './running-text'
import { heightOf, type Line } from './text-flow'
import type { TextPage } from './text-page'

export interface Landmarks {
  /**
   * The rectangles of each part, by names such as "figure 3", "section 4.1" or "equation 5". The first rectangle is the
   * line that has the name.
   */
  parts: ReadonlyMap<string, Rect[]>
  /** The index of the line with the heading. */
  bibliography?: number
}

const NUMBER = '(?:[A-Z]\\.?)?\\d+(?:\\.\\d+)*|[IVX]+(?!\\p{L})'
const captions: Record<string, RegExp> = {
  figure: new RegExp(`^(?:Figure|FIGURE|Fig\\.|FIG\\.|Abbildung|Abb\\.|[图圖図])\\s?(${NUMBER})`, 'u'),
  table: new RegExp(`^(?:Table|TABLE|Tabelle|Tab\\.|表)\\s?(${NUMBER})`, 'u'),
  algorithm: new RegExp(`^Algorithm\\s(${NUMBER})`, 'u'),
  listing: new RegExp(`^Listing\\s(${NUMBER})`, 'u'),
  chapter: new RegExp(`^(?:Chapter|CHAPTER|Kapitel)\\s(${NUMBER})`, 'u'),
}
const HEADING = new RegExp(
  `^(Appendix\\s|Anhang\\s)?(${NUMBER}|[A-Z])([.:]?)(?:\\s+(?=[\\p{Lu}\\p{Script=Han}])|$)`,
  'u',
)
const MAX_HEADING_CHARS = 90 // In letters of the first line.
/** The dots in tables of contents. */
const LEADERS = /(?:\.\s*){4,}/
const PAGE_NUMBER = /(?:\.\s*){3,}|\s\d+$/
const EQUATION = new RegExp(`\\((${NUMBER}[a-z]?)\\)$`, 'u')
const BIBLIOGRAPHY =
  /^(?:\d+\.?|[IVX]+\.|[A-Z]\.)?(?:references(?:andnotes|cited)?|bibliography|(?:literature|works)cited|literatur(?:verzeichnis)?|références|bibliographie|referencias|bibliograf[ií]a|参考文献|參考文獻|引用文献)$/i

/** A page that names this many parts of one kind is a list of them. */
const MIN_LISTED_PARTS = 6
const MAX_PICTURE_HEIGHT = 300 // points
/** Shares of the height of a line. */
const MIN_HEADING_HEIGHT = 1.05
const MIN_TEXT_WIDTH = 20 // Labels within a picture are shorter.
const MIN_HEADING_GAP = 0.6
const MIN_EQUATION_GAP = 1.5

export function findLandmarks(page: TextPage): Landmarks {
  const found: Part[] = []
  let bibliography: number | undefined
  for (const [index, line] of page.lines.entries()) {
    const text = page.textOf(line).normalize('NFKC')
    if (BIBLIOGRAPHY.test(text.replace(/\s/g, ''))) bibliography = index
    found.push(...partsIn({ page, line, text, letters: page.letters.slice(line.first, line.last + 1) }))
  }
  const parts = found.filter(
    ({ kind }) => kind === 'equation' || found.filter((part) => part.kind === kind).length < MIN_LISTED_PARTS,
  )
  return {
    parts: new Map(parts.map(({ kind, number, rects }) => [`${kind} ${number}`, rects])),
    ...(bibliography !== undefined && { bibliography }),
  }
}

interface Part {
  kind: string
  number: string
  rects: Rect[]
}

interface WrittenLine {
  page: TextPage
  line: Line
  text: string
  letters: readonly Letter[]
}

function partsIn(written: WrittenLine): Part[] {
  const { page, line, letters } = written
  const beginsParagraph = !line.first || page.letters[line.first - 1]?.paragraphBreakAfter
  const heading = beginsParagraph && (captionIn(written) ?? headingIn(written))
  const equation = equationIn(written)
  const parts: Part[] = []
  if (heading) parts.push({ ...heading, rects: rectsOf(letters) })
  if (heading && heading.kind === 'figure') parts[0]?.rects.push(pictureEdge(page, line))
  if (equation)
    parts.push({ kind: 'equation', number: equation, rects: rectsOf(letters.slice(-equation.length - 2)) })
  return parts
}

/** Returns the upper edge of a picture, which lies between its caption and the text above it. */
function pictureEdge({ lines, textHeight }: TextPage, caption: Line): Rect {
  const above = lines.filter(
    (line) =>
      line.rotation === caption.rotation &&
      line.bottom > caption.top &&
      line.start < caption.end &&
      caption.start < line.end &&
      line.end - line.start > textHeight * MIN_TEXT_WIDTH,
  )
  const top = Math.min(caption.top + MAX_PICTURE_HEIGHT, ...above.map(({ bottom }) => bottom))
  return toRect(caption, top, top)
}

/** Accepts "Figure 3: Letters" and a bold "Figure 3 Letters", but not "Figure 3 shows letters". */
function captionIn({ page, line, text, letters }: WrittenLine): Omit<Part, 'rects'> | undefined {
  for (const [kind, caption] of Object.entries(captions)) {
    const [start, number] = caption.exec(text) ?? []
    if (!start || !number) continue
    const rest = text.slice(start.length)
    const isCaption = /^\s?(?:[.:|–—]|$|\p{Script=Han})/u.test(rest) || letters[0]?.bold
    // Page headers also name the chapter.
    if (isCaption && !LEADERS.test(rest) && (kind !== 'chapter' || isBig(page, line))) return { kind, number }
  }
  return undefined
}

function headingIn({ page, line, text, letters }: WrittenLine): Omit<Part, 'rects'> | undefined {
  const [start = '', prefix, number, sign] = HEADING.exec(text) ?? []
  if (!number || text.length > MAX_HEADING_CHARS || PAGE_NUMBER.test(text)) return undefined
  const length = start.replace(/\s/g, '').length
  // In the title "A method", the first letter is no number. Only a normal blank follows it.
  if (!prefix && !sign && /^[A-Z]$/.test(number) && gapBefore(letters, length) < MIN_HEADING_GAP)
    return undefined
  const title = letters.slice(length)
  const isCapital = /\p{Lu}{4}/u.test(text) && title.every(({ c }) => c === c.toUpperCase())
  const isMarked = title.every(({ bold }) => bold) || title.every(({ italic }) => italic) || isCapital
  const hasWords = /\p{L}{4}|\p{Script=Han}/u.test(text) // Formulas are also in italics.
  return hasWords && (isMarked || isBig(page, line)) ? { kind: 'section', number } : undefined
}

const isBig = ({ textHeight }: TextPage, line: Line) => heightOf(line) > textHeight * MIN_HEADING_HEIGHT

/** Returns the number of an equation, which stands at the edge of the column. */
function equationIn({ text, letters }: WrittenLine): string | undefined {
  const [whole, number] = EQUATION.exec(text) ?? []
  if (!whole) return undefined
  const start = letters.length - whole.length
  return !start || gapBefore(letters, start) > MIN_EQUATION_GAP ? number : undefined
}

/** Returns the gap before a letter as a share of the letter's height. */
function gapBefore(letters: readonly Letter[], index: number): number {
  const [before, letter] = [letters[index - 1], letters[index]]
  return before && letter ? (letter.start - before.end) / (letter.top - letter.bottom) : 0
}
