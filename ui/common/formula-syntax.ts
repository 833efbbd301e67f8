// Formulas in Markdown, for its parser. It knows code, links and paragraphs, so that none of them becomes part of one.
import type { Literal } from 'mdast'
import type { Code, Construct, Extension, State } from 'micromark-util-types'
import { formulaAt } from './formulas'

/** A formula in its source form, with the dollar signs. */
export interface Formula extends Literal {
  type: 'formula'
}

declare module 'mdast' {
  interface PhrasingContentMap {
    formula: Formula
  }
  interface RootContentMap {
    formula: Formula
  }
}
declare module 'micromark-util-types' {
  interface TokenTypeMap {
    formula: 'formula'
    formulaText: 'formulaText'
  }
}

/** Reads a formula within a line by the rules of `formulaAt`, which tell it from two prices. */
const formula: Construct = {
  name: 'formula',
  tokenize(effects, ok, nok) {
    const begin = this.now()
    const start: State = (code) => {
      effects.enter('formula')
      effects.enter('formulaText')
      effects.consume(code)
      return afterFirstSign
    }
    const afterFirstSign: State = (code) => {
      if (code !== DOLLAR) return inside(code)
      effects.consume(code)
      return insideDisplayed
    }
    const readUntilSign = (next: State): State => {
      const read: State = (code) => {
        if (code === null) return nok(code)
        if (!isLineEnding(code)) {
          effects.consume(code)
          return code === DOLLAR ? next : read
        }
        // The parser requires a separate token for each line ending.
        effects.exit('formulaText')
        effects.enter('lineEnding')
        effects.consume(code)
        effects.exit('lineEnding')
        effects.enter('formulaText')
        return read
      }
      return read
    }
    const secondClosingSign: State = (code) => {
      if (code !== DOLLAR) return nok(code)
      effects.consume(code)
      return end
    }
    const end: State = (code) => {
      const source = this.sliceSerialize({ start: begin, end: this.now() })
      if (formulaAt(source + characterOf(code), 0) !== source) return nok(code)
      effects.exit('formulaText')
      effects.exit('formula')
      return ok(code)
    }
    const inside = readUntilSign(end)
    const insideDisplayed = readUntilSign(secondClosingSign)
    return start
  },
}

const DOLLAR = 36
const BACKSLASH = 92
const isLineEnding = (code: Code) => code !== null && code < -2 // The parser uses negative codes for line endings.
const isSpace = (code: Code) => code === -2 || code === -1 || code === 32
const characterOf = (code: Code) => (code !== null && code > 0 ? String.fromCharCode(code) : '')

const formulaOnOwnLines: Construct = {
  name: 'formulaOnOwnLines',
  concrete: true, // A line that begins with "+ b" begins no list.
  tokenize(effects, ok, nok) {
    const isInterrupting = this.interrupt // The parser then asks only about the first line.
    const start: State = (code) => {
      effects.enter('formula')
      effects.enter('formulaText')
      effects.consume(code)
      return secondSign
    }
    const secondSign: State = (code) => {
      if (code !== DOLLAR) return nok(code)
      effects.consume(code)
      return beginning
    }
    /** The first line has only the signs, or a command such as `\begin`. Other text is rather about prices. */
    const beginning: State = (code) => {
      if (isSpace(code)) {
        effects.consume(code)
        return beginning
      }
      if (code !== BACKSLASH && !isLineEnding(code)) return nok(code)
      return isInterrupting ? end(code) : inside(code)
    }
    const inside: State = (code) => {
      if (code === null) return nok(code)
      if (isLineEnding(code)) {
        effects.exit('formulaText')
        return toNextLine(code)
      }
      effects.consume(code)
      return code === DOLLAR ? secondClosingSign : inside
    }
    const toNextLine: State = (code) => effects.attempt(nextLine, atLineStart, nok)(code)
    const atLineStart: State = (code) => {
      if (isLineEnding(code)) return toNextLine(code) // The parser allows no empty token.
      effects.enter('formulaText')
      return inside(code)
    }
    const secondClosingSign: State = (code) => {
      if (code !== DOLLAR) return inside(code)
      effects.consume(code)
      return afterClosingSigns
    }
    const afterClosingSigns: State = (code) => {
      if (isSpace(code)) {
        effects.consume(code)
        return afterClosingSigns
      }
      return code === null || isLineEnding(code) ? end(code) : nok(code)
    }
    const end: State = (code) => {
      effects.exit('formulaText')
      effects.exit('formula')
      return ok(code)
    }
    return start
  },
}

/** Fails for a line outside the quote or list item in which the formula began. */
const nextLine: Construct = {
  partial: true,
  tokenize(effects, ok, nok) {
    const after: State = (code) => (this.parser.lazy[this.now().line] ? nok(code) : ok(code))
    return (code) => {
      effects.enter('lineEnding')
      effects.consume(code)
      effects.exit('lineEnding')
      return after
    }
  },
}

/** A formula that is not closed is text, so that it doesn't take the rest of the document with it. */
export const formulaSyntax: Extension = {
  text: { [DOLLAR]: formula },
  flow: { [DOLLAR]: formulaOnOwnLines },
}
