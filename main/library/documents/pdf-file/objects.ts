import type { PdfBytes } from './bytes'
import { CrossReferences } from './cross-references'
import {
  MAX_OBJECT_BYTES,
  type PdfDictionary,
  type PdfObject,
  PdfParser,
  PdfReference,
  type PdfValue,
  toDictionary,
  toWholeNumber,
  UnsupportedPdfError,
} from './parser'
import { readStream } from './stream'

/** Objects that are compressed together in one stream. */
interface Group {
  text: string
  members: { number: number; offset: number }[]
}

// Each object costs this much, so that reading ends for a document whose objects refer to each other in a circle.
const OBJECT_WORK_BYTES = 8 * 1024

/** Reads the objects of a document by their numbers. */
export class PdfObjects {
  readonly #places: CrossReferences
  readonly #groups = new Map<number, Group>()

  constructor(private readonly file: PdfBytes) {
    this.#places = new CrossReferences(file)
  }

  get trailer(): PdfDictionary {
    return this.#places.trailer
  }

  /** Returns the value itself, or that of the object to which it refers. */
  resolve(value: PdfValue | undefined): PdfValue | undefined {
    if (!(value instanceof PdfReference)) return value
    this.file.countWork(OBJECT_WORK_BYTES)
    const place = this.#places.find(value.number)
    return 'group' in place ? this.#readMember(place.group, place.index, value) : this.#read(value).value
  }

  /**
   * Reads an object that lies in no group. Groups are read only in this way, because a group within a group could
   * contain itself.
   */
  #read({ number, generation }: PdfReference): PdfObject & { position: number } {
    const place = this.#places.find(number)
    if ('group' in place) throw new UnsupportedPdfError('An object lies in a group')
    const object = this.file.parse(place.position, (parser) => parser.object())
    if (object.number !== number || object.generation !== generation) {
      throw new UnsupportedPdfError('Another object lies where one should be')
    }
    return { ...object, position: place.position }
  }

  #readMember(groupNumber: number, index: number, { number, generation }: PdfReference): PdfValue {
    const group = this.#groups.get(groupNumber) ?? this.#readGroup(groupNumber)
    this.#groups.set(groupNumber, group)
    const member = group.members[index]
    if (member?.number !== number || generation !== 0) {
      throw new UnsupportedPdfError('Another object lies where one should be')
    }
    const parser = new PdfParser(group.text.slice(member.offset, member.offset + MAX_OBJECT_BYTES))
    const value = parser.value()
    this.file.countWork(parser.position)
    return value
  }

  /** A group begins with the numbers and offsets of its members, which are followed by their values. */
  #readGroup(number: number): Group {
    const { value, position, dataOffset = 0 } = this.#read(new PdfReference(number, 0))
    const dictionary = toDictionary(value)
    const stored = dictionary.get('Length')
    const length = toWholeNumber(stored instanceof PdfReference ? this.#read(stored).value : stored)
    const data = readStream(this.file, position + dataOffset, length, dictionary)
    const text = `${data.toString('latin1')} ` // The parser needs a character after the last value.
    const valuesStart = toWholeNumber(dictionary.get('First'))
    const parser = new PdfParser(text)
    const count = toWholeNumber(dictionary.get('N'))
    const members: Group['members'] = []
    while (members.length < count) {
      members.push({ number: parser.integer(), offset: valuesStart + parser.integer() })
    }
    return { text, members }
  }
}
