// Parses the objects of a PDF strictly. It throws for anything unusual, and the document is then left to the PDF
// engine.

/** A text is a string with one character for each byte. */
export type PdfValue = null | boolean | number | string | PdfName | PdfReference | PdfValue[] | PdfDictionary

export type PdfDictionary = Map<string, PdfValue>

export class PdfName {
  constructor(readonly name: string) {}
}

export class PdfReference {
  constructor(
    readonly number: number,
    readonly generation: number,
  ) {}
}

/** A value with the number by which others refer to it. */
export interface PdfObject {
  number: number
  generation: number
  value: PdfValue
  /** The offset of a stream's data from the beginning of the object. Other objects have none. */
  dataOffset?: number
}

/** Thrown for a document that is damaged, or that has something this parser doesn't support. */
export class UnsupportedPdfError extends Error {}

/** Thrown when the text ends within an object. The caller may have more of it. */
export class UnexpectedEndError extends UnsupportedPdfError {}

export const MAX_OBJECT_BYTES = 64 * 1024 // A plain list of 6,000 pages fits.
const MAX_DEPTH = 30 // Without a limit, a malicious document could overflow the stack.
const SPACE = '\0\t\n\f\r '
const WORD = /[^\0\t\n\f\r ()<>[\]{}/%]*/y
const REST_OF_REFERENCE = /[\0\t\n\f\r ]+(\d+)[\0\t\n\f\r ]+R(?=[\0\t\n\f\r ()<>[\]{}/%])/y
const ESCAPED = /\\(\r\n|[0-3]?[0-7]{1,2}|.)/gs
const ESCAPES: Record<string, string> = {
  n: '\n',
  r: '\r',
  t: '\t',
  b: '\b',
  f: '\f',
  // A backslash at the end of a line continues the text in the next line.
  '\r\n': '',
  '\r': '',
  '\n': '',
}

export class PdfParser {
  /** The index up to which the text has been read. */
  position = 0

  constructor(private readonly text: string) {}

  object(): PdfObject {
    const object = { number: this.integer(), generation: this.integer() }
    this.expect('obj')
    const value = this.value()
    const end = this.word()
    if (end === 'endobj') return { ...object, value }
    if (end !== 'stream') throw new UnsupportedPdfError('An object has no end')
    this.#skip('\r')
    if (!this.#skip('\n')) throw new UnsupportedPdfError('A stream has no beginning')
    return { ...object, value, dataOffset: this.position }
  }

  value(depth = 0): PdfValue {
    if (depth > MAX_DEPTH) throw new UnsupportedPdfError('Nested too deeply')
    this.skipSpace()
    if (this.#skip('/')) return new PdfName(this.#name())
    if (this.#skip('(')) return this.#text()
    if (this.#skip('[')) return this.#array(depth + 1)
    if (this.#skip('<<')) return this.#dictionary(depth + 1)
    if (this.#skip('<')) return this.#hexText()
    return this.#plainValue(this.word())
  }

  /** Reads a number or a keyword, such as "obj". */
  word(): string {
    this.skipSpace()
    return this.#match(WORD)
  }

  integer(word = this.word()): number {
    if (!/^\d{1,15}$/.test(word)) throw new UnsupportedPdfError(`"${word}" is no whole number`)
    return Number(word)
  }

  expect(word: 'obj' | 'startxref') {
    if (this.word() !== word) throw new UnsupportedPdfError(`"${word}" is missing`)
  }

  /** Also skips comments. */
  skipSpace() {
    for (; ; this.position++) {
      const character = this.#character()
      if (character === '%') while (!'\r\n'.includes(this.#character())) this.position++
      else if (!SPACE.includes(character)) return
    }
  }

  #character(): string {
    const character = this.text[this.position]
    if (character === undefined) throw new UnexpectedEndError()
    return character
  }

  #skip(mark: string): boolean {
    if (this.position + mark.length > this.text.length) throw new UnexpectedEndError()
    if (!this.text.startsWith(mark, this.position)) return false
    this.position += mark.length
    return true
  }

  /** Throws when the match ends with the text, because the word may continue. */
  #match(pattern: RegExp): string {
    pattern.lastIndex = this.position
    const [match = ''] = pattern.exec(this.text) ?? []
    this.position += match.length
    this.#character()
    return match
  }

  #name(): string {
    const name = this.#match(WORD)
    return name.replace(/#([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
  }

  #text(): string {
    const start = this.position
    for (let open = 1; open > 0; this.position++) {
      const character = this.#character()
      if (character === '\\') this.position++
      else if (character === '(') open++
      else if (character === ')') open--
    }
    const text = this.text.slice(start, this.position - 1)
    return text.replace(ESCAPED, (_, escaped: string) => {
      if (/^[0-7]/.test(escaped)) return String.fromCharCode(Number.parseInt(escaped, 8))
      return ESCAPES[escaped] ?? escaped
    })
  }

  #hexText(): string {
    const end = this.text.indexOf('>', this.position)
    if (end < 0) throw new UnexpectedEndError()
    const digits = this.text.slice(this.position, end).replace(/[\0\t\n\f\r ]+/g, '')
    if (/[^\da-f]/i.test(digits)) throw new UnsupportedPdfError('A text has wrong digits')
    this.position = end + 1
    return Buffer.from(digits.length % 2 ? `${digits}0` : digits, 'hex').toString('latin1')
  }

  #array(depth: number): PdfValue[] {
    const values: PdfValue[] = []
    for (this.skipSpace(); !this.#skip(']'); this.skipSpace()) values.push(this.value(depth))
    return values
  }

  #dictionary(depth: number): PdfDictionary {
    const entries: PdfDictionary = new Map()
    for (this.skipSpace(); !this.#skip('>>'); this.skipSpace()) {
      if (!this.#skip('/')) throw new UnsupportedPdfError('An entry has no name')
      entries.set(this.#name(), this.value(depth))
    }
    return entries
  }

  #plainValue(word: string): PdfValue {
    if (word === 'null') return null
    if (word === 'true' || word === 'false') return word === 'true'
    if (!/^[+-]?(\d+\.?\d*|\.\d+)$/.test(word)) throw new UnsupportedPdfError(`"${word}" is no value`)
    REST_OF_REFERENCE.lastIndex = this.position
    const rest = /^\d+$/.test(word) && REST_OF_REFERENCE.exec(this.text)
    if (!rest) return Number(word)
    this.position += rest[0].length
    return new PdfReference(Number(word), Number(rest[1]))
  }
}

export function toWholeNumber(value: PdfValue | undefined): number {
  if (typeof value === 'number' && Number.isSafeInteger(value) && value >= 0) return value
  throw new UnsupportedPdfError('A whole number is missing')
}

export function toList(value: PdfValue | undefined): PdfValue[] {
  if (Array.isArray(value)) return value
  throw new UnsupportedPdfError('A list is missing')
}

export function toDictionary(value: PdfValue | undefined): PdfDictionary {
  if (value instanceof Map) return value
  throw new UnsupportedPdfError('A dictionary is missing')
}
