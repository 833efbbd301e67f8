import type { PdfBytes } from './bytes'
import { CrossReferences } from './cross-references'
import {
  MAX_OBJECT_BYTES,
  NotUnderstood,
  type PdfDictionary,
  type PdfObject,
  PdfParser,
  PdfReference,
  type PdfValue,
  toDictionary,
  toWhole,
} from './parser'
import { readStream } from './stream'

/** Objects that are packed together in one stream. */
interface Group {
  text: string
  members: { number: number; offset: number }[]
}

const OBJECT_EFFORT_BYTES = 8 * 1024 // ends the way through a document whose objects lead round in a circle

/** The objects of a document by their numbers. */
export class PdfObjects {
  readonly #places: CrossReferences
  readonly #groups = new Map<number, Group>()

  constructor(private readonly file: PdfBytes) {
    this.#places = new CrossReferences(file)
  }

  get trailer(): PdfDictionary {
    return this.#places.trailer
  }

  /** The value itself, or that of the object to which it refers. */
  resolve(value: PdfValue | undefined): PdfValue | undefined {
    if (!(value instanceof PdfReference)) return value
    this.file.spend(OBJECT_EFFORT_BYTES)
    const place = this.#places.find(value.number)
    return 'group' in place ? this.#readMember(place.group, place.index, value) : this.#read(value).value
  }

  /** An object that is in no group: groups themselves must not be, or one could hold itself. */
  #read({ number, generation }: PdfReference): PdfObject & { position: number } {
    const place = this.#places.find(number)
    if ('group' in place) throw new NotUnderstood('An object lies in a group')
    const object = this.file.parse(place.position, (parser) => parser.object())
    if (object.number !== number || object.generation !== generation) {
      throw new NotUnderstood('Another object lies where one should be')
    }
    return { ...object, position: place.position }
  }

  #readMember(groupNumber: number, index: number, { number, generation }: PdfReference): PdfValue {
    const group = this.#groups.get(groupNumber) ?? this.#readGroup(groupNumber)
    this.#groups.set(groupNumber, group)
    const member = group.members[index]
    if (member?.number !== number || generation !== 0) {
      throw new NotUnderstood('Another object lies where one should be')
    }
    const parser = new PdfParser(group.text.slice(member.offset, member.offset + MAX_OBJECT_BYTES))
    const value = parser.value()
    this.file.spend(parser.position)
    return value
  }

  /** First come the numbers and offsets of the members, then their values. */
  #readGroup(number: number): Group {
    const { value, position, dataOffset = 0 } = this.#read(new PdfReference(number, 0))
    const dictionary = toDictionary(value)
    const stored = dictionary.get('Length')
    const length = toWhole(stored instanceof PdfReference ? this.#read(stored).value : stored)
    const data = readStream(this.file, position + dataOffset, length, dictionary)
    const text = `${data.toString('latin1')} ` // else the last value might seem to be cut off
    const valuesStart = toWhole(dictionary.get('First'))
    const parser = new PdfParser(text)
    const count = toWhole(dictionary.get('N'))
    const members: Group['members'] = []
    while (members.length < count) {
      members.push({ number: parser.integer(), offset: valuesStart + parser.integer() })
    }
    return { text, members }
  }
}
