// Finds the objects of a document. Each change of the document may have added a section to its table. The newest
// section comes first, and older ones are read only when they are needed.
import type { PdfBytes } from './bytes'
import { type PdfDictionary, toDictionary, toList, toWholeNumber, UnsupportedPdfError } from './parser'
import { readStream } from './stream'

/** The position of an object in the file, or in a group of objects that are compressed together. */
export type Place = { position: number } | { group: number; index: number }

interface Section {
  trailer: PdfDictionary
  /** Returns undefined for an object that only an older section may list. */
  find(number: number): Place | undefined
}

export class CrossReferences {
  readonly #sections: Section[] = []
  readonly #unread: number[]

  constructor(private readonly file: PdfBytes) {
    this.#unread = [findNewestSection(file)]
  }

  /** The trailer of the newest section. */
  get trailer(): PdfDictionary {
    return (this.#sections[0] ?? this.#readNext()).trailer
  }

  find(number: number): Place {
    for (let index = 0; ; index++) {
      const section = this.#sections[index] ?? this.#readNext()
      const place = section.find(number)
      if (place) return place
    }
  }

  #readNext(): Section {
    const position = this.#unread.shift()
    if (position === undefined) throw new UnsupportedPdfError('An object is missing')
    const section = readSection(this.file, position)
    this.#sections.push(section)
    for (const name of ['XRefStm', 'Prev']) {
      const next = section.trailer.get(name)
      if (next !== undefined) this.#unread.push(toWholeNumber(next))
    }
    return section
  }
}

const END_BYTES = 1024

function findNewestSection(file: PdfBytes): number {
  const end = Math.max(0, file.size - END_BYTES)
  const offset = file.read(end, END_BYTES).lastIndexOf('startxref')
  if (offset < 0) throw new UnsupportedPdfError('The end of the document is missing')
  return file.parse(end + offset, (parser) => {
    parser.expect('startxref')
    return parser.integer()
  })
}

function readSection(file: PdfBytes, position: number): Section {
  const tableOffset = file.parse(position, (parser) => parser.word() === 'xref' && parser.position)
  return tableOffset ? readTable(file, position + tableOffset) : readPackedTable(file, position)
}

/** Consecutive entries of a table. */
interface Run {
  first: number
  count: number
  position: number
}

const ENTRY_BYTES = 20
const ENTRY = /^(\d{10}) \d{5} n(?: [\r\n]|\r\n)$/

/** Reads a table in the older form, which is text. Only its headings are read, and the entries that are requested. */
function readTable(file: PdfBytes, start: number): Section {
  const runs: Run[] = []
  for (let position = start; ; ) {
    const next = file.parse(position, (parser) => {
      const word = parser.word()
      if (word === 'trailer') return toDictionary(parser.value())
      const [first, count] = [parser.integer(word), parser.integer()]
      parser.skipSpace()
      return { first, count, position: position + parser.position }
    })
    if (next instanceof Map) return { trailer: next, find: (number) => findInTable(file, runs, number) }
    runs.push(next)
    position = next.position + next.count * ENTRY_BYTES
  }
}

function findInTable(file: PdfBytes, runs: Run[], number: number): Place | undefined {
  const run = runs.find(({ first, count }) => first <= number && number < first + count)
  if (!run) return undefined
  const entry = file.read(run.position + (number - run.first) * ENTRY_BYTES, ENTRY_BYTES)
  const [, position] = ENTRY.exec(entry.toString('latin1')) ?? []
  if (!position) throw new UnsupportedPdfError('An object was deleted, or its entry is odd')
  return { position: Number(position) }
}

/** Reads a table in the newer form, which has rows of three numbers with fixed widths. */
function readPackedTable(file: PdfBytes, position: number): Section {
  const { value, dataOffset = 0 } = file.parse(position, (parser) => parser.object())
  const trailer = toDictionary(value)
  const data = readStream(file, position + dataOffset, toWholeNumber(trailer.get('Length')), trailer)
  const [kindWidth = 0, placeWidth = 0, indexWidth = 0] = toList(trailer.get('W')).map(toWholeNumber)
  const width = kindWidth + placeWidth + indexWidth
  const runs = toList(trailer.get('Index') ?? [0, trailer.get('Size') ?? 0]).map(toWholeNumber)

  function find(number: number): Place | undefined {
    const row = findRow(runs, number)
    if (row === undefined) return undefined
    const start = row * width
    const kind = kindWidth === 0 ? 1 : readNumber(data, start, kindWidth)
    const place = readNumber(data, start + kindWidth, placeWidth)
    if (kind === 1) return { position: place }
    if (kind === 2) return { group: place, index: readNumber(data, start + width - indexWidth, indexWidth) }
    throw new UnsupportedPdfError('An object was deleted, or its entry is odd')
  }
  return { trailer, find }
}

/** `runs` holds pairs of a first number and a count. */
function findRow(runs: number[], number: number): number | undefined {
  let row = 0
  for (let index = 0; index < runs.length; index += 2) {
    const [first = 0, count = 0] = [runs[index], runs[index + 1]]
    if (first <= number && number < first + count) return row + number - first
    row += count
  }
  return undefined
}

function readNumber(data: Buffer, offset: number, width: number): number {
  if (width === 0) return 0
  if (width > 6 || offset + width > data.length) throw new UnsupportedPdfError('An entry is odd')
  return data.readUIntBE(offset, width)
}
