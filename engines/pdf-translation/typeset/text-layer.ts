// Draws the new text with Skia, which shapes every script and embeds only the glyphs that are used.
import { type PDFDict, PDFDocument, type PDFObject, PDFObjectCopier, type PDFRef } from '@cantoo/pdf-lib'
import { PDFDocument as Drawing } from '@napi-rs/canvas'
import { sortBy, sumBy } from 'es-toolkit'
import { isUnspaced } from '../../../base/line-joint'
import { heightOf, widthOf } from '../../common/pages/box'
import { ASCENT_EM, DESCENT_EM } from '../../common/pages/content/page-content'
import type { Frame } from '../../common/pages/model'
import { shareOf } from '../../common/pages/statistics'
import { decodeContent } from '../rewrite/content-stream'
import { drawCut, type PlacedCut } from '../rewrite/cuts'
import type { PlacedLink } from '../rewrite/links'
import type { Cover } from '../rewrite/page-rewrite'
import { addResource } from '../rewrite/resources'
import { blankCharacterMaps, evenOutTypeSizes, rewriteCharacterMaps, trueCharacters } from './character-maps'
import type { FontChoice } from './fonts'
import { HiddenText } from './hidden-text'
import { type Run, runsOf, runsOfRightToLeft } from './runs'
import type { SetLine } from './typeset'
import { cssFont, type Word } from './words'

/** A line that needs wider blanks stays ragged. Wider gaps between letters would be read as blanks in a search. */
const MAX_BLANK_STRETCH_EM = 1
const MAX_LETTER_STRETCH_EM = 0.08

/** Skia writes this box, at the corner of the page, where a cut belongs. */
const PLACEHOLDER = [-1, -1, 2, 2] as const
const DRAWN_PLACEHOLDER = /^-1 -1 2 2 re\nf$/gm

type Context = ReturnType<Drawing['beginPage']>

export class TextLayer {
  /** One for all pages, so that they share their fonts. */
  readonly #drawing = new Drawing()
  /** For each page, the formulas and the hidden text, which Skia can't draw because it doesn't have their fonts. */
  readonly #cuts: PlacedCut[][] = []
  readonly #characters = new Set<string>()
  readonly #hidden?: HiddenText

  constructor(
    private readonly document: PDFDocument,
    private readonly fonts: FontChoice,
  ) {
    if (fonts.script.isShaped) this.#hidden = new HiddenText(document.context)
  }

  /** Returns the places of links. */
  addPage(frame: Frame, covers: readonly Cover[], lines: readonly SetLine[]): PlacedLink[] {
    const context = this.#drawing.beginPage(Math.ceil(frame.width), Math.ceil(frame.height))
    for (const cover of covers) {
      context.fillStyle = cover.color
      context.fillRect(cover.left, cover.top, widthOf(cover), heightOf(cover))
    }
    context.textAlign = 'left'
    const drawn = lines.map((line) => this.#drawLine(context, line))
    const cuts = drawn.flatMap((line) => line.cuts)
    // The visible letters count as blanks here, so they must not stand between the hidden ones.
    if (this.#hidden) for (const _ of cuts) context.fillRect(...PLACEHOLDER)
    this.#drawing.endPage()
    this.#cuts.push(cuts)
    return drawn.flatMap(({ links }) => links)
  }

  /** Returns a form for each page that was added, in the coordinates of its frame. */
  async embed(): Promise<PDFRef[]> {
    const drawn = await PDFDocument.load(this.#drawing.close())
    evenOutTypeSizes(drawn)
    this.#hidden?.writeFonts()
    if (this.#hidden) blankCharacterMaps(drawn)
    else rewriteCharacterMaps(drawn, trueCharacters(this.#characters, this.fonts))
    const { context } = this.document
    const copier = PDFObjectCopier.for(drawn.context, context)
    return drawn.getPages().map((page, at) => {
      const { width, height } = page.getSize()
      const Resources = copier.copy(page.node.Resources() as PDFDict)
      const nameFont = (font: PDFObject) => addResource(Resources, 'Font', font)
      const cuts = this.#cuts[at]?.map((cut) => drawCut(cut, nameFont)) ?? []
      const content = insertCuts(decodeContent(page.node.Contents()), cuts)
      const [BBox, Matrix] = [
        [0, 0, width, height],
        [1, 0, 0, -1, 0, height],
      ]
      const entries = { Type: 'XObject', Subtype: 'Form', BBox, Matrix, Resources }
      return context.register(context.flateStream(Buffer.from(content, 'latin1'), entries))
    })
  }

  #drawLine(context: Context, line: SetLine) {
    const { part, look, scale, baseline, alignment } = line
    const words = line.words.map((word, at) => (at ? word : { ...word, blankWidth: 0 }))
    const hang = (words.at(-1)?.hang ?? 0) * scale
    const size = look.size * scale
    const isRightToLeft = this.fonts.direction === 'rtl'
    context.wordSpacing = context.letterSpacing = '0px' // For measuring.
    const runs = isRightToLeft
      ? runsOfRightToLeft(words, (text, face) => widthOfText(context, text, cssFont(face, size)))
      : runsOf(words)
    const kerning = new Map(runs.map((run) => [run, kerningBetween(context, run, size, scale)]))
    const spare =
      widthOf(part) +
      hang -
      line.indent -
      sumBy(words, (word) => word.width + word.blankWidth) * scale -
      sumBy([...kerning.values()], (width) => width)
    // The last line of a paragraph is ragged, but its blanks may have to be narrower too.
    const isJustified = alignment === 'justify' || (part.alignment === 'justify' && spare < 0)
    const stretch = isJustified ? stretchOf(words, spare, look.size * scale) : { blank: 0, letter: 0 }
    const gapBefore = (word: Word) =>
      word.blankWidth ? word.blankWidth * scale + stretch.blank + stretch.letter : 0
    const advanceOf = (word: Word) => word.width * scale + lettersIn(word) * stretch.letter
    context.wordSpacing = `${stretch.blank.toFixed(4)}px`
    context.letterSpacing = `${stretch.letter.toFixed(4)}px`

    const cuts: PlacedCut[] = []
    const links: PlacedLink[] = []
    const placed = runs.map((run) => ({
      run,
      x: 0,
      gap: gapBefore(run.words[0]),
      width:
        sumBy(run.words, (word) => (word === run.words[0] ? 0 : gapBefore(word)) + advanceOf(word)) +
        (kerning.get(run) ?? 0),
    }))
    const start = line.indent + (alignment === 'center' ? spare / 2 : alignment === 'end' ? spare : 0)
    let left = isRightToLeft
      ? part.right - start - sumBy(placed, ({ gap, width }) => gap + width)
      : part.left + start
    const pieces = placed.flatMap((box) => [
      { place: box.run.blankPlace, width: box.gap },
      { place: box.run.place, width: box.width, box },
    ])
    for (const { width, box } of sortBy(pieces, ['place'])) {
      if (box) box.x = left
      left += width
    }
    for (const { run, x, gap, width } of placed) {
      const [first] = run.words
      context.direction = run.direction
      const { link, color = look.color } = first.phrase ?? {}
      if (link)
        links.push({
          link,
          left: x,
          top: baseline - ASCENT_EM * size,
          right: x + width,
          bottom: baseline + DESCENT_EM * size,
        })
      // Viewers may find no blank in the gap between texts of different fonts. Skia doesn't draw a usual blank alone.
      if (gap && !isRightToLeft) context.fillText('\u00a0', x - gap, baseline)
      if ('cut' in first) {
        cuts.push({ cut: first.cut, x, baseline, scale })
        if (!this.#hidden) context.fillRect(...PLACEHOLDER)
        continue
      }
      const text = textOf(run.words)
      for (const character of text) this.#characters.add(character)
      context.fillStyle = color
      context.font = cssFont(first.face, size)
      context.fillText(text, x, baseline)
      if (this.#hidden)
        cuts.push({ cut: this.#hidden.cutOf(text, run.direction, { width, size }), x, baseline, scale: 1 })
    }
    return { cuts, links }
  }
}

/** Viewers read text in the order in which it is drawn, so each formula is drawn between the words around it. */
function insertCuts(content: string, cuts: readonly string[]): string {
  const rest = [...cuts]
  const filled = content.replace(DRAWN_PLACEHOLDER, () => rest.shift() ?? '')
  return [filled, ...rest].join('\n')
}

const textOf = (words: readonly Word[]) =>
  words
    .map((word) => (word !== words[0] && word.blankWidth ? ' ' : '') + ('text' in word ? word.text : ''))
    .join('')

/**
 * Returns how much wider a run is drawn than its words are by themselves. It is mostly a negative number, since fonts
 * move some letters closer to a blank.
 */
function kerningBetween(context: Context, { words }: Run, size: number, scale: number): number {
  const [first] = words
  if (!('face' in first) || words.length === 1) return 0
  const measured = sumBy(words, (word) => word.width + (word === first ? 0 : word.blankWidth)) * scale
  return widthOfText(context, textOf(words), cssFont(first.face, size)) - measured
}

function widthOfText(context: Context, text: string, font: string): number {
  context.font = font
  return context.measureText(text).width
}

const lettersIn = (word: Word) => ('text' in word ? [...word.text].length : 0)

/** Text without blanks is justified between its characters. */
function stretchOf(words: readonly Word[], spare: number, size: number): { blank: number; letter: number } {
  const blanks = words.filter(({ blankWidth }) => blankWidth).length
  const isUnspacedLine = shareOf(words, (word) => 'text' in word && isUnspaced(word.text)) > 0.5
  if (isUnspacedLine)
    return {
      blank: 0,
      letter: Math.min(spare / (sumBy(words, lettersIn) + blanks), size * MAX_LETTER_STRETCH_EM),
    }
  return { blank: blanks && spare < blanks * size * MAX_BLANK_STRETCH_EM ? spare / blanks : 0, letter: 0 }
}
