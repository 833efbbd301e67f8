// Finds footnotes, and the signs in the text that refer to them.
import type { Rect } from '../../../base/pdf/types'
import type { Entry } from './bibliography'
import type { Letter } from './letters'
import { pack } from './packed'
import { isRaised, isSign, RunningText, rectsOf } from './running-text'
import { heightOf, type Line } from './text-flow'
import type { TextPage } from './text-page'

/** A raised number or mark in the text. */
export interface Sign {
  name: string
  letters: Letter[]
}

export interface NoteMention {
  sign: Sign
  entry: Entry
}

/** Shares of the height of a line. */
const MAX_NOTE_HEIGHT = 0.93
const MAX_LINE_DISTANCE = 1.7
const SIGN_REACH = 2 // points

/** "3", "3." or "*" before the text of the note. */
const NOTE = /^(\d{1,2}|[*†‡§¶]{1,2})[.)]?\s?(?=\S)/

const BEFORE_SIGN = /(?:\p{L}{3}|[.,;:!?)”"’])$/u

/**
 * Returns the signs with their footnotes. A sign that occurs several times is left out, because it may be something
 * else, such as an exponent.
 */
export function findNotes(page: TextPage, pageIndex: number, signs: readonly Sign[]): NoteMention[] {
  const notes = findNoteLines(page)
  return notes.flatMap(({ name, lines }) => {
    const [mention, ...others] = signs.filter((sign) => sign.name === name)
    const isOnly = !others.length && notes.filter((note) => note.name === name).length === 1
    const letters = lines.flatMap(({ first, last }) => page.letters.slice(first, last + 1))
    if (!mention || !isOnly || letters.includes(mention.letters[0] as Letter)) return []
    const entry = {
      text: new RunningText(letters).text.trim(),
      position: { pageIndex, rects: rectsOf(letters) },
      characters: pack(letters),
    }
    return [{ sign: mention, entry }]
  })
}

/** Returns the footnotes, whose letters are smaller than those of the text, with all their lines. */
function findNoteLines(page: TextPage): { name: string; lines: Line[] }[] {
  const notes: { name: string; lines: Line[] }[] = []
  let previous: Line | undefined
  for (const line of page.lines) {
    const isNote = heightOf(line) < page.textHeight * MAX_NOTE_HEIGHT && !page.letters[line.first]?.isolated
    const name = isNote ? NOTE.exec(page.textOf(line))?.[1] : undefined
    const distance = previous ? previous.bottom - line.bottom : 0
    const isContinued = isNote && previous && distance > 0 && distance < heightOf(line) * MAX_LINE_DISTANCE
    if (name) notes.push({ name, lines: [line] })
    else if (isContinued) notes.at(-1)?.lines.push(line)
    previous = name || isContinued ? line : undefined
  }
  return notes
}

/**
 * Returns raised signs after a word or the end of a sentence. A raised sign after a single letter belongs to a formula.
 */
export function findSigns({ letters, textHeight }: TextPage): Sign[] {
  const signs: Sign[] = []
  let before = ''
  let sign: Sign | undefined
  for (const letter of letters) {
    const isInText = letter.lineTop - letter.lineBottom > textHeight * MAX_NOTE_HEIGHT
    const isContinued = sign && /[,–-]/.test(letter.c) && isRaised(letter)
    if (isInText && (isContinued || isSign(letter))) {
      if (!sign) {
        sign = { name: '', letters: [] }
        if (BEFORE_SIGN.test(before)) signs.push(sign)
        before = ''
      }
      sign.name += letter.c
      sign.letters.push(letter)
      continue
    }
    sign = undefined
    before = before.slice(-3) + letter.c + (letter.spaceAfter || letter.lineBreakAfter ? ' ' : '')
  }
  return signs
}

/** Returns an area that is a little larger than the sign, because the sign itself is hard to click. */
export const placeOfSign = ({ letters }: Sign): Rect[] =>
  rectsOf(letters).map(([x1, y1, x2, y2]) => [x1 - SIGN_REACH, y1, x2 + SIGN_REACH, y2])
