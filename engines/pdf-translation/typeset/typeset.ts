// Fits translations into the boxes of their sources. A long one uses the room below, then tighter lines, then smaller type.
import { groupBy, sum } from 'es-toolkit'
import { heightOf, widthOf } from '../../common/pages/box'
import { ASCENT_EM } from '../../common/pages/content/page-content'
import type { Paragraph } from '../paragraphs'
import type { FontChoice } from './fonts'
import type { Look, Slot } from './slots'
import { type Word, WordMaker } from './words'

export interface SetLine {
  slot: Slot
  look: Look
  /** Of the source's size. */
  scale: number
  baseline: number
  indent: number
  words: Word[]
  alignment: Slot['alignment']
}

const SHRINK_STEP = 0.97
/** So many of the paragraphs of one size may be smaller than the others. */
const SMALLER_SHARE = 0.25
/** Evenness is no reason for type that is hard to read. */
const MIN_COMMON_SCALE = 0.75

/** Returns a function that gives the lines of a page; they are made only then, to spare memory. */
export function typeset(
  paragraphs: readonly Paragraph[],
  translations: readonly string[],
  fonts: FontChoice,
): (pageIndex: number) => SetLine[] {
  const maker = new WordMaker(fonts)
  const wordsOf = (paragraph: Paragraph, at: number) =>
    maker.wordsOf(paragraph, translations[at] ?? '', Math.min(...paragraph.slots.map(widthOf)) * 0.9)
  const fitted = paragraphs.map((paragraph, at) => ({
    paragraph,
    at,
    scale: fit(paragraph, wordsOf(paragraph, at), 1, fonts).scale,
  }))
  evenOut(fitted)
  return (pageIndex) =>
    fitted
      .filter(({ paragraph }) => paragraph.slots.some((slot) => slot.pageIndex === pageIndex))
      .flatMap(({ paragraph, at, scale }) => {
        const lines = placeLines(paragraph, fit(paragraph, wordsOf(paragraph, at), scale, fonts), fonts)
        return [...markerLine(paragraph, lines[0], maker), ...lines]
      })
      .filter(({ slot }) => slot.pageIndex === pageIndex)
}

/** A page whose paragraphs each have their own size looks restless, so most get the size that most need. */
function evenOut(fitted: { paragraph: Paragraph; scale: number }[]) {
  const running = fitted.filter(({ paragraph }) => !paragraph.look.isHeading)
  for (const group of Object.values(
    groupBy(running, ({ paragraph }) => Math.round(paragraph.look.size * 2)),
  )) {
    const scales = group
      .filter(({ paragraph }) => paragraph.slots[0]?.pitch)
      .map(({ scale }) => scale)
      .sort((a, b) => a - b)
    const common = Math.max(MIN_COMMON_SCALE, scales[Math.floor(scales.length * SMALLER_SHARE)] ?? 1)
    for (const one of group) one.scale = Math.min(one.scale, common)
  }
}

interface Fit {
  scale: number
  /** The lines of each slot. */
  lines: Word[][][]
}

function fit({ slots, look }: Paragraph, words: readonly Word[], maxScale: number, fonts: FontChoice): Fit {
  for (let scale = maxScale; ; scale *= SHRINK_STEP) {
    const size = look.size * scale
    const capacities = slots.map((slot) =>
      Math.max(
        1,
        1 +
          Math.floor(
            (heightOf(slot) + slot.room - size * fonts.script.heightEm) / (size * fonts.script.pitchEm[0]) +
              0.01,
          ),
      ),
    )
    const lines = breakLines(words, slots, capacities, scale)
    if (!lines) continue
    // The slots share the lines as they shared those of the source.
    const share = lines.flat().length / sum(slots.map(heightOf))
    const quotas = slots.map((slot, at) => {
      const capacity = capacities[at] ?? 1
      return at === slots.length - 1
        ? capacity
        : Math.min(capacity, Math.max(1, Math.round(heightOf(slot) * share)))
    })
    return { scale, lines: (slots.length > 1 && breakLines(words, slots, quotas, scale)) || lines }
  }
}

/** Returns undefined when the words need more lines than the slots may have. */
function breakLines(
  words: readonly Word[],
  slots: readonly Slot[],
  maxLines: number[],
  scale: number,
): Word[][][] | undefined {
  let next = 0
  const lines = slots.map((slot, at) => {
    const own: Word[][] = []
    while (next < words.length && own.length < (maxLines[at] ?? 0)) {
      const indent = own.length ? slot.otherIndent : slot.firstIndent
      const end = endOfLine(words, next, Math.max(1, widthOf(slot) - indent) / scale)
      if (end === next) break
      own.push(words.slice(next, end))
      next = end
    }
    return own
  })
  return next === words.length ? lines : undefined
}

function endOfLine(words: readonly Word[], start: number, width: number): number {
  let [used, lastBreak] = [0, start]
  for (let at = start; at < words.length; at++) {
    const word = words[at] as Word
    if (word.mayBreakBefore) lastBreak = at
    used += word.width + (at > start ? word.blankWidth : 0)
    if (used > width) return lastBreak > start ? lastBreak : at
  }
  return words.length
}

function placeLines({ slots, look }: Paragraph, { scale, lines }: Fit, fonts: FontChoice): SetLine[] {
  const size = look.size * scale
  const lastLine = lines.flat().at(-1)
  return slots.flatMap((slot, at) => {
    const own = lines[at] ?? []
    const pitchWithin = (height: number) =>
      (height - size * fonts.script.heightEm) / Math.max(1, own.length - 1)
    const comfortable = Math.max(size * fonts.script.pitchEm[1], slot.pitch * scale)
    const usual = Math.max(size * fonts.script.pitchEm[0], slot.pitch * scale || comfortable)
    const pitch = Math.max(
      Math.min(comfortable, pitchWithin(heightOf(slot))),
      Math.min(usual, pitchWithin(heightOf(slot) + slot.room)),
    )
    return own.map((words, row) => ({
      slot,
      look,
      scale,
      words,
      baseline: slot.top + size * ASCENT_EM + row * pitch,
      indent: row ? slot.otherIndent : slot.firstIndent,
      alignment: slot.alignment === 'justify' && words === lastLine ? 'start' : slot.alignment,
    }))
  })
}

function markerLine(paragraph: Paragraph, first: SetLine | undefined, maker: WordMaker): SetLine[] {
  const { marker, look } = paragraph
  if (!marker || !first) return []
  const face = maker.faceOf(paragraph)
  const content =
    typeof marker === 'string'
      ? { text: marker, face, width: maker.widthOf(marker, face, look.size) }
      : { cut: marker, width: marker.width }
  const words = [{ ...content, blankWidth: 0, mayBreakBefore: false }]
  return [{ ...first, words, indent: first.slot.markerIndent, alignment: 'start' }]
}
