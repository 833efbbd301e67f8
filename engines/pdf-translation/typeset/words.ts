// Cuts a translation into the pieces between which a line may break, and measures them.
import { createCanvas } from '@napi-rs/canvas'
import { escapeRegExp } from 'es-toolkit'
import { MARK } from '../../../base/translation/marks'
import type { Paragraph } from '../model'
import { type Phrase, readSections, type Section } from '../phrases'
import type { Cut } from '../rewrite/cuts'
import type { WideBlank } from '../wide-blanks'
import { FaceChooser } from './faces'
import type { FontChoice } from './fonts'
import type { Hyphenate } from './hyphenation'

export interface Face {
  /** A list of families in CSS syntax. */
  families: string
  isMono: boolean
  isBold: boolean
  isItalic: boolean
}

/** Widths are those at the size of the source. */
export type Word = ({ text: string; face: Face } | { cut: Cut }) & {
  width: number
  /** The width of the blank before it, or 0. */
  blankWidth: number
  /** Whether a line may end before it, and with a hyphen. */
  breakBefore: 'none' | 'free' | 'hyphen'
  /** How far it may stand out at the end of a line. */
  hang: number
  phrase?: Phrase
  /** The blank before it is wider than those of its face. */
  isSetOff?: boolean
}

const MEASURING_SIZE = 100
/** Monospaced faces look larger than others of their size. */
const MONO_SCALE = 0.88
const IDEOGRAPH = String.raw`\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\u3000-\u303f\u30fc\uff00-\uff60`
/** One Chinese or Japanese character, or other characters up to a blank, a hyphen or a slash. */
const PIECE = new RegExp(
  String.raw`\s+|[${IDEOGRAPH}]|[^\s${IDEOGRAPH}]+?(?:[-/]+(?=\p{L})|(?=[\s${IDEOGRAPH}])|$)`,
  'gu',
)
const IS_IDEOGRAPH = new RegExp(`[${IDEOGRAPH}]`, 'u')
const NEVER_STARTS_LINE = /^[\p{Pe}\p{Pf},.;:!?%，。、；：！？・ーっゃゅょッャュョ々…]/u
const NEVER_ENDS_LINE = /[\p{Ps}\p{Pi}]$/u
/** The right half of these characters is empty, so it may stand out at the end of a line. */
const HANGS_OUT = /^[，。、；：！？]$/u
const HANG_SHARE = 0.5
const MAX_WORDS_BEFORE_WIDE_BLANK = 6
const LEAD_END = /[.:。：](?!\d)/g
const thaiWords = new Intl.Segmenter('th', { granularity: 'word' })
const graphemes = new Intl.Segmenter()

export const cssFont = ({ families, isMono, isBold, isItalic }: Face, size: number) =>
  `${isItalic ? 'italic ' : ''}${isBold ? 'bold ' : ''}${(size * (isMono ? MONO_SCALE : 1)).toFixed(3)}px ${families}`

export class WordMaker {
  readonly #context = createCanvas(1, 1).getContext('2d')
  readonly #widths = new Map<string, number>()
  readonly #faces: FaceChooser
  #font = ''

  constructor(
    private readonly fonts: FontChoice,
    private readonly hyphenate: Hyphenate,
  ) {
    const plain = { isMono: false, isBold: false, isItalic: false }
    this.#faces = new FaceChooser(fonts, (text, families) => this.widthOf(text, { ...plain, families }, 1))
  }

  /** No word is wider than `maxWidth`, except for a formula. */
  wordsOf(paragraph: Paragraph, translation: string, maxWidth: number): Word[] {
    const { inset, insetLink } = paragraph
    if (inset) {
      const phrase = insetLink && { isBold: false, isItalic: false, link: insetLink }
      return [{ cut: inset, width: inset.width, blankWidth: 0, breakBefore: 'none', hang: 0, phrase }]
    }
    const { size, isHeading } = paragraph.look
    const words: Word[] = []
    const usualFace = this.faceOf(paragraph)
    let [previous, followsBlank] = ['', false]
    let previousFace: Face | undefined
    let phrase: Phrase | undefined
    const add = (
      content: { text: string; face: Face } | { cut: Cut },
      width: number,
      ownBreak: Word['breakBefore'],
    ) => {
      const [text, face] = 'text' in content ? [content.text, content.face] : ['']
      // Words that share a face are drawn together, with the blanks of that face.
      const faceOfBlank = face && face === previousFace ? face : usualFace
      const isBound = NEVER_STARTS_LINE.test(text) || NEVER_ENDS_LINE.test(previous)
      const isFree = followsBlank || (!isBound && IS_IDEOGRAPH.test(previous + text))
      words.push({
        ...content,
        width,
        blankWidth: followsBlank ? this.widthOf(' ', faceOfBlank, size) : 0,
        breakBefore: isFree ? 'free' : isBound ? 'none' : ownBreak,
        hang: HANGS_OUT.test(text) ? width * HANG_SHARE : 0,
        phrase,
      })
      ;[previous, followsBlank] = [text, false]
      previousFace = face
    }
    const addText = (text: string, face: Face, ownBreak: Word['breakBefore']) => {
      const parts = isHeading || face.isMono ? [text] : this.hyphenate(text)
      for (const [at, part] of parts.entries()) {
        const width = this.widthOf(part, face, size)
        if (width <= maxWidth) add({ text: part, face }, width, at ? 'hyphen' : ownBreak)
        else
          for (const { segment } of graphemes.segment(part))
            add({ text: segment, face }, this.widthOf(segment, face, size), 'free')
      }
    }
    for (const { text, face, ...part } of this.#styledParts(paragraph, translation)) {
      phrase = part.phrase
      const cut = paragraph.formulas.get(text)
      if (cut) add({ cut }, cut.width, 'none')
      for (const [at, piece] of cut ? [] : piecesOf(text).entries()) {
        if (piece.trim()) addText(piece, face, at ? 'free' : 'none')
        else followsBlank = true
      }
    }
    for (const blank of paragraph.wideBlanks) widenBlank(words, blank, paragraph)
    return words
  }

  faceOf({ look }: Paragraph): Face {
    return {
      families: this.#faces.familiesFor(look),
      isMono: false,
      isBold: look.isBold,
      isItalic: look.isItalic && Boolean(this.fonts.script.hasItalics),
    }
  }

  #faceOfPhrase(face: Face, { isBold, isItalic }: Phrase): Face {
    return { ...face, isBold, isItalic: isItalic && Boolean(this.fonts.script.hasItalics) }
  }

  widthOf(text: string, face: Face, size: number): number {
    const key = `${face.families}${Number(face.isBold)}${Number(face.isItalic)}${text}`
    let width = this.#widths.get(key)
    if (width === undefined) {
      const font = cssFont(face, MEASURING_SIZE)
      if (font !== this.#font) this.#context.font = this.#font = font
      width = this.#context.measureText(text).width / MEASURING_SIZE
      this.#widths.set(key, width)
    }
    return width * size
  }

  /** Splits the translation into phrases, formulas, inline code and other text. A bold start like "Figure 1." stays bold. */
  #styledParts(paragraph: Paragraph, translation: string): (Section & { face: Face })[] {
    const face = this.faceOf(paragraph)
    const code = paragraph.spans
      .filter(({ style, text }) => style === 'code' && text.length > 3)
      .map(({ text }) => text)
    const codePatterns = code
      .sort((a, b) => b.length - a.length)
      .map((text) => `(?<![A-Za-z])${escapeRegExp(text)}(?![A-Za-z])`)
    const special = new RegExp(`(${[MARK.source, ...codePatterns].join('|')})`)
    const sections = readSections(paragraph, translation.replace(/[\s\p{Cc}]+/gu, ' ').trim())
    const leadLength = boldLeadLength(paragraph, sections.map(({ text }) => text).join(''))
    const mono: Face = { ...face, families: this.fonts.mono, isMono: true, isItalic: false }
    let start = 0
    return sections.flatMap(({ text, phrase }) => {
      const ownFace = phrase ? this.#faceOfPhrase(face, phrase) : face
      const end = Math.max(0, Math.min(text.length, leadLength - start))
      start += text.length
      const parts = [
        { text: text.slice(0, end), face: { ...ownFace, isBold: true } },
        { text: text.slice(end), face: ownFace },
      ]
      return parts.flatMap((part) =>
        part.text
          .split(special)
          .map((piece) => ({ text: piece, phrase, face: code.includes(piece) ? mono : part.face })),
      )
    })
  }
}

/** Widens the blank behind the same word as in the source, or behind the phrase that translates the first one. */
function widenBlank(words: Word[], { width, after, endsPhrase }: WideBlank, { look }: Paragraph) {
  const faceOf = (word: Word | undefined) => (word && 'face' in word ? word.face : undefined)
  const [first] = words
  const face = faceOf(first)
  const startsWithPhrase = first?.phrase || !face || face.isMono || (face.isBold && !look.isBold)
  const behindWord =
    words.slice(0, MAX_WORDS_BEFORE_WIDE_BLANK).findIndex((word) => 'text' in word && word.text === after) + 1
  const behindPhrase =
    endsPhrase && startsWithPhrase
      ? words.findIndex((word) => word.phrase !== first?.phrase || faceOf(word) !== face)
      : 0
  const at = behindWord || behindPhrase
  const word = words[at]
  if (word?.blankWidth) words[at] = { ...word, blankWidth: Math.max(word.blankWidth, width), isSetOff: true }
}

function piecesOf(text: string): string[] {
  const pieces = text.match(PIECE) ?? []
  return pieces.flatMap((piece) =>
    /\p{sc=Thai}/u.test(piece) ? Array.from(thaiWords.segment(piece), ({ segment }) => segment) : piece,
  )
}

/** Returns the length of the bold start in the translation. It is found by the full stop or colon at its end. */
function boldLeadLength({ spans: [lead], look }: Paragraph, translation: string): number {
  if (look.isBold || lead?.style !== 'bold' || !/[.:。：]$/.test(lead.text)) return 0
  const ends = [...translation.matchAll(LEAD_END)].map(({ index }) => index + 1)
  const count = lead.text.match(LEAD_END)?.length ?? 0
  const fitting = ends.slice(0, count).filter((end) => end <= lead.text.length * 2 + 4)
  return fitting.at(-1) ?? 0
}
