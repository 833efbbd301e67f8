// Tells title, headings, captions, lists and footnotes from ordinary paragraphs.
import { maxBy } from 'es-toolkit'
import { type Box, boxAround, contains, heightOf, overlapX, overlapY, widthOf } from '../box'
import type { Block, Line, PageContent } from '../model'
import { mostCommon, shareOf } from '../statistics'
import type { BodyType } from './body-type'
import { isSlide } from './margins'
import { badgeOf } from './paragraphs'
import {
  AUTHOR_AND_YEAR,
  BULLET,
  CAPTION,
  CODE_CAPTION,
  COMMON_HEADING,
  ITEM_NUMBER,
  LEADER,
  REFERENCE_LABEL,
  SECTION_NUMBER,
  SENTENCE_END,
  STARTS_LOWERCASE,
  TABLE_CAPTION,
} from './patterns'
import { findLines, isBold, isProse, startsWithMark } from './segments'

const MAX_HEADING_CHARS = 160
const MAX_HEADING_LINES = 3
const MAX_FLOAT_GAP_EM = 3
const MAX_SLIDE_TITLE_DEPTH = 0.25
const MAX_TITLE_GAP_EM = 0.5

export const rawTextOf = ({ lines }: Block) => lines.map(({ text }) => text).join(' ')
export const glyphsOf = ({ lines }: Block) => lines.flatMap(({ glyphs }) => glyphs)

/** Takes the blocks of each column, and returns those of the page in reading order. */
export function assignRoles(columns: Block[][], page: PageContent, body: BodyType): Block[] {
  const bodySize = body.size
  // Titles are marked before roles are given out, because the loop below passes over blocks that
  // are no longer paragraphs. A marked title therefore can't turn into a heading or a list item.
  if (page.index === 0) markTitle(columns, page, bodySize)
  else markSlideTitle(columns.flat(), page, bodySize)
  const blocks = columns.flatMap((column) => {
    for (const block of column)
      if (block.kind === 'paragraph')
        block.kind = hasDrawnBullet(block, page) ? 'listItem' : roleOf(block, body)
    // The order of these steps matters. Lone headings are found from the kinds just assigned,
    // table notes may follow a block that has become a footnote, and gathering comes last because
    // it returns a new list while the others change blocks in place.
    markLoneHeadings(column, page.isScan)
    markFootnotes(column, page, bodySize)
    markTableNotes(column, bodySize)
    return gatherCaptioned(column, bodySize)
  })
  // This needs the blocks of the whole page, since the names may stand in another column than the
  // title.
  if (page.index === 0) unmarkAuthors(blocks)
  return blocks
}

function markTitle(columns: Block[][], { frame }: PageContent, bodySize: number) {
  const candidates = columns
    .flat()
    .filter(
      (block) =>
        block.kind === 'paragraph' && block.top < frame.height * 0.6 && /\p{L}{2}/u.test(rawTextOf(block)),
    )
  // Sizes are compared in half points, so 20.1 and 19.9 both count as 40 and the earlier block
  // wins such a tie.
  const title = maxBy(candidates, ({ size }) => Math.round(size * 2))
  // With a body of 10 points, a title must be larger than 11.5. If the largest block fails a test,
  // no smaller one is tried and the page stays without a title.
  if (
    title &&
    title.size > bodySize * 1.15 &&
    title.lines.length <= 4 &&
    !SECTION_NUMBER.test(rawTextOf(title))
  ) {
    title.kind = 'title'
    const column = columns.find((blocks) => blocks.includes(title)) as Block[]
    // Each merged block is removed from the column, so the same position then holds the next
    // candidate. It is tested against the grown title, with its new bottom edge and its longer
    // text.
    for (let next = column[column.indexOf(title) + 1]; next && continuesTitle(title, next); ) {
      Object.assign(title, boxAround([title, next]), { lines: [...title.lines, ...next.lines] })
      column.splice(column.indexOf(next), 1)
      next = column[column.indexOf(title) + 1]
    }
  }
}

/** The lines of a title are broken by hand, so a short one doesn't end it within a sentence. */
const continuesTitle = (title: Block, next: Block) =>
  next.kind === 'paragraph' &&
  next.size === title.size &&
  next.top - title.bottom < title.size * MAX_TITLE_GAP_EM &&
  STARTS_LOWERCASE.test(rawTextOf(next)) &&
  !SENTENCE_END.test(rawTextOf(title))

/** The title of a slide is its first text, and often only a little larger than the others. */
function markSlideTitle([first]: Block[], page: PageContent, bodySize: number) {
  // An empty page has no first block, hence the optional access. On a page 540 points high, the
  // block has to end within the top 135.
  const isTitle =
    first?.kind === 'paragraph' &&
    first.bottom < page.frame.height * MAX_SLIDE_TITLE_DEPTH &&
    first.size > bodySize * 1.05 &&
    first.lines.length <= 2
  if (isSlide(page) && isTitle) first.kind = 'heading'
}

/** Tells whether there is a round shape in front of the block. Browsers draw bullets like that. */
function hasDrawnBullet({ lines, size }: Block, { shapes }: PageContent): boolean {
  const first = lines[0] as Line
  // The search area is as high as the first line and reaches 1.6 em to its left. At 10 points, a
  // dot within these 16 points must be wider than 1 and narrower than 5.5, and about as high as
  // wide.
  const place = { ...first, left: first.left - size * 1.6, right: first.left }
  const isDot = (shape: Box) =>
    widthOf(shape) > 1 && widthOf(shape) < size * 0.55 && Math.abs(widthOf(shape) - heightOf(shape)) < 0.5
  return shapes.some((shape) => contains(place, shape) && isDot(shape))
}

function roleOf(block: Block, body: BodyType): Block['kind'] {
  const text = rawTextOf(block)
  // The first match decides, so the order is part of the rule. A bold line with a bullet stays a
  // list item, and "1. Introduction", which fits the patterns of both section and item numbers,
  // can become a heading before the last line takes it for an item.
  if (CAPTION.test(text)) return 'caption'
  const isEntry = LEADER.test(text) || block.isPlainEntry || badgeOf(block.lines[0] as Line)
  if (BULLET.test(text) || isEntry) return 'listItem'
  if (isHeading(block, body)) return 'heading'
  // A name with a year can also begin an ordinary sentence, so without a label the smaller type
  // has to confirm a reference.
  if (REFERENCE_LABEL.test(text) || (AUTHOR_AND_YEAR.test(text) && block.size < body.size * 0.95))
    return 'reference'
  return ITEM_NUMBER.test(text) ? 'listItem' : 'paragraph'
}

function isHeading(block: Block, body: BodyType): boolean {
  const text = rawTextOf(block)
  const isShort = block.lines.length <= MAX_HEADING_LINES && text.length <= MAX_HEADING_CHARS
  // Two letters in a row are required, which keeps out bare numbers and single symbols. A comma or
  // semicolon at the end means that the text goes on.
  if (!isShort || !/\p{L}{2}/u.test(text) || /[,;，]$/.test(text) || block.size < body.size * 0.8)
    return false
  // These words suffice by themselves, even in the size and weight of the body.
  if (COMMON_HEADING.test(text)) return true
  if (/^(\([a-z]\)|key ?words:)/i.test(text)) return false
  const glyphs = glyphsOf(block)
  const isNumbered = SECTION_NUMBER.test(text)
  const isSentence = SENTENCE_END.test(text)
  // For a body of 10 points this covers text above 11.5. A full stop at the end then speaks
  // against a heading unless a number or bold type outweighs it.
  if (block.size > body.size * 1.15) return !isSentence || isNumbered || isBold({ glyphs })
  // Bold type tells nothing if the body is bold too; such blocks fall through to the stricter test
  // for numbered text.
  if (isBold({ glyphs }) && !body.isBold)
    return isNumbered || (!STARTS_LOWERCASE.test(text) && (!isSentence || text.length < 60))
  if (isSentence || !isNumbered) return false
  // Scripts without lowercase letters pass as capitals, so a numbered line in Chinese counts as a
  // heading here.
  const isCapitals = !/\p{Ll}/u.test(text) || shareOf(glyphs, ({ font }) => font.isSmallCaps) > 0.9
  // Math glyphs count as italic, so that symbols in an italic heading don't lower its share.
  const isItalic = shareOf(glyphs, ({ font }) => font.isItalic || font.isMath) > 0.7
  return isCapitals || isItalic
}

/** Makes headings of short lines that stand apart above a paragraph and, except on scans, differ from it in looks. */
function markLoneHeadings(column: Block[], isScan: boolean) {
  // Size and weight are left out of this key; size is compared separately below.
  const lookOf = (block: Block) =>
    mostCommon(glyphsOf(block), ({ color, font }) => `${color}${font.isSans}${font.isSmallCaps}`)
  for (const [at, block] of column.entries()) {
    const [above, below] = [column[at - 1], column[at + 1]]
    if (
      !['paragraph', 'listItem'].includes(block.kind) ||
      block.lines.length > 1 ||
      below?.kind !== 'paragraph' ||
      below.lines.length < 2
    )
      continue
    const text = rawTextOf(block)
    const isNumbered = SECTION_NUMBER.test(text)
    // A closing full stop or colon rules a phrase out, and so does a line that fills 80% or more
    // of its column.
    const isPhrase =
      (isNumbered || /^[\p{Lu}\p{Lo}]/u.test(text)) &&
      /[\p{L}\d+)]$/u.test(text) &&
      widthOf(block) < widthOf(block.column) * 0.8
    // The gap above must exceed both 0.8 em and the gap below. At 10 points, with 12 points below,
    // it has to be more than 12; with 5 below, more than 8. The first block of a column has
    // nothing above it and passes.
    const isApart = !above || block.top - above.bottom > Math.max(block.size * 0.8, below.top - block.bottom)
    // A number like "2.1" replaces the difference in looks.
    const standsOut =
      block.size > below.size * 0.95 && (isScan || /^\d+\.\d/.test(text) || lookOf(block) !== lookOf(below))
    if (isPhrase && isApart && standsOut) block.kind = 'heading'
  }
}

/** Names under the title are often as large or bold as headings. */
function unmarkAuthors(blocks: Block[]) {
  const title = blocks.findIndex(({ kind }) => kind === 'title')
  if (title < 0) return
  for (const [at, block] of blocks.entries()) {
    if (at <= title) continue
    const text = rawTextOf(block)
    // A comma or "and" suggests a list of names, so such a line isn't taken for a heading even if
    // a long text follows.
    const leadsText = (blocks[at + 1]?.lines.filter(isProse).length ?? 0) > 2 && !/,|\band\b/.test(text)
    const isSection =
      block.kind === 'heading' && (COMMON_HEADING.test(text) || SECTION_NUMBER.test(text) || leadsText)
    // The first section or longer text ends the names, and headings from there on keep their kind.
    if (isSection || block.lines.filter(isProse).length > 3) return
    if (block.kind === 'heading') block.kind = 'paragraph'
  }
}

/** Footnotes are the small text at the foot of a column, below a short rule or led by a raised mark. */
function markFootnotes(column: Block[], { shapes, frame }: PageContent, bodySize: number) {
  const isWithinText = (block: Block) => overlapX(block, block.column) > 0
  // Everything from this index on is smaller than the body or lies outside the text column.
  // Without such a last large block, the search gives -1 and the whole column qualifies.
  const start =
    column.findLastIndex(
      (block) => isWithinText(block) && (block.size > bodySize * 0.95 || !block.lines.length),
    ) + 1
  const first = column.findIndex((block, at) => {
    if (at < start || block.top < frame.height * 0.5) return false
    const above = column[at - 1]
    // The rule must begin near the column's left edge and lie between the two blocks. With a body
    // of 10 points and a block at 700, its top is between 680 and 701, and more than 1 point below
    // the block above.
    const hasRule = shapes.some(
      (shape) =>
        shape.kind === 'rule' &&
        Math.abs(shape.left - block.column.left) < bodySize * 2 &&
        widthOf(shape) > bodySize * 2 &&
        shape.top > Math.max((above?.bottom ?? 0) + 1, block.top - bodySize * 2) &&
        shape.top < block.top + 1,
    )
    // Small text right below a table is left to markTableNotes.
    return above?.kind !== 'table' && (hasRule || startsWithMark(block.lines[0] as Line))
  })
  if (first < 0) return
  // One rule or mark is enough for all that follows, so later notes need none of their own.
  // Headings and captions among them keep their kind, and code changes only with a mark.
  for (const block of column.slice(first)) {
    const isAddress = block.kind === 'code' && startsWithMark(block.lines[0] as Line)
    if (block.kind === 'paragraph' || block.kind === 'listItem' || isAddress) block.kind = 'footnote'
  }
}

function markTableNotes(column: Block[], bodySize: number) {
  for (const [at, block] of column.entries()) {
    const above = column[at - 1]
    // Kinds change during the loop, so a note that has just become a footnote lets the next one
    // follow it.
    const followsTable =
      (above?.kind === 'table' || above?.kind === 'footnote') && block.top - above.bottom < bodySize * 1.5
    const isNote = block.kind === 'paragraph' && block.size < bodySize * 0.95
    if (
      followsTable &&
      isNote &&
      (startsWithMark(block.lines[0] as Line) || /^Notes?\b/.test(rawTextOf(block)))
    )
      block.kind = 'footnote'
  }
}

/** Joins the parts of each figure and table with a caption into one block, also if they are far apart or only text. */
function gatherCaptioned(column: Block[], bodySize: number): Block[] {
  // The copy is spliced while the loop runs over the original column, so positions have to be
  // looked up in the copy each time.
  const blocks = [...column]
  const claimed = new Set<Block>()
  for (const caption of column.filter(({ kind }) => kind === 'caption')) {
    const text = rawTextOf(caption)
    if (CODE_CAPTION.test(text)) {
      markListing(caption, column)
      continue
    }
    const kind = TABLE_CAPTION.test(text) ? 'table' : 'figure'
    const at = blocks.indexOf(caption)
    // Both sides are ordered from the caption outwards. The side above is tried first for figures,
    // the side below for tables.
    const sides = [blocks.slice(0, at).reverse(), blocks.slice(at + 1)]
    if (kind === 'table') sides.reverse()
    // Blocks already joined for an earlier caption end the search, so no caption can take them
    // over.
    const candidates = sides.map((side) =>
      partsNextTo(caption, side.slice(0, indexOrEnd(side, claimed)), kind, bodySize),
    )
    // A side that holds the kind named by the caption wins over a nearer choice in the order;
    // otherwise any side with parts will do.
    const parts =
      candidates.find((side) => side.some((part) => part.kind === kind)) ??
      candidates.find((side) => side.length)
    if (!parts) continue
    // Lines are built anew from the segments, because parts that stand side by side may share
    // lines.
    const lines = findLines(parts.flatMap((part) => part.lines.flatMap(({ segments }) => segments)))
    const whole: Block = { ...(parts[0] as Block), ...boxAround(parts), kind, lines }
    // The parts are adjacent, but those above the caption are listed backwards, so the smallest
    // index marks where they begin. In [text, A, B, caption] the parts are B and A, and two blocks
    // are replaced from index 1.
    blocks.splice(Math.min(...parts.map((part) => blocks.indexOf(part))), parts.length, whole)
    claimed.add(whole)
  }
  return blocks
}

function markListing(caption: Block, column: readonly Block[]) {
  const at = column.indexOf(caption)
  // A listing that is already a float is passed over, so two captions don't claim the same one.
  const listing = [column[at + 1], column[at - 1]].find((block) => block?.kind === 'code' && !block.isFloat)
  if (listing) listing.isFloat = true
}

function indexOrEnd(blocks: Block[], wanted: ReadonlySet<Block>): number {
  const index = blocks.findIndex((block) => wanted.has(block))
  return index < 0 ? blocks.length : index
}

/** Returns the blocks up to the last figure or table before running text. `side` begins next to the caption. */
function partsNextTo(caption: Block, side: Block[], kind: 'figure' | 'table', bodySize: number): Block[] {
  const parts: Block[] = []
  for (const block of side) {
    const isFloat = block.kind === 'figure' || block.kind === 'table'
    const isLabel =
      block.kind === 'formula' || (['paragraph', 'listItem'].includes(block.kind) && !isRunning(block, kind))
    // A gap counts as negative overlap. It is measured from the box around the caption and all
    // parts so far, so with a body of 10 points each new part may be almost 30 points further on.
    const isNear = overlapY(boxAround([caption, ...parts]), block) > -bodySize * MAX_FLOAT_GAP_EM
    if (!isNear || !(isFloat || isLabel) || (kind === 'table' && parts.some((part) => part.kind === 'table')))
      break
    parts.push(block)
  }
  const wanted = parts.some((part) => part.kind === kind) ? [kind] : ['figure', 'table']
  // Labels beyond the last wanted part are dropped, since they may be ordinary short paragraphs.
  // With no figure or table at all, the index is -1 and the result is empty.
  return parts.slice(0, parts.findLastIndex((part) => wanted.includes(part.kind)) + 1)
}

/** Captions like "(a) Before" don't count as running text, since they belong to the parts of a figure. */
const isRunning = ({ lines }: Block, kind: 'figure' | 'table') =>
  lines.some(({ segments }) => segments.some(isProse)) &&
  !(kind === 'figure' && /^\([a-z]\)/.test(lines[0]?.text ?? ''))
