/*
 * Cuts a stream out of the file, checks that its end mark follows, then unpacks it and undoes the
 * prediction of its rows. Only plain data and a single `FlateDecode` filter are supported.
 * Everything else throws `UnsupportedPdfError`, on which `readStoredFacts` gives up and returns
 * undefined.
 */
import { inflateSync } from 'node:zlib'
import type { PdfBytes } from './bytes'
import {
  type PdfDictionary,
  PdfName,
  type PdfValue,
  toDictionary,
  toWholeNumber,
  UnsupportedPdfError,
} from './parser'

const MAX_UNPACKED_BYTES = 2 * 1024 * 1024
/**
 * Room for the nine letters of `endstream` and up to seven line breaks or spaces before it.
 */
const END_BYTES = 16

/** Returns the uncompressed data of a stream. */
export function readStream(
  file: PdfBytes,
  position: number,
  length: number,
  dictionary: PdfDictionary,
): Buffer {
  const bytes = file.read(position, length + END_BYTES)
  if (!/^[\r\n ]*endstream/.test(bytes.toString('latin1', length)))
    throw new UnsupportedPdfError('A stream has no end')
  const data = unpack(bytes.subarray(0, length), dictionary)
  // Counts the size after unpacking, which can be far larger than the stored one.
  file.countWork(data.length)
  return data
}

function unpack(data: Buffer, dictionary: PdfDictionary): Buffer {
  const filters = listOf(dictionary.get('Filter'))
  if (filters.length === 0) return data
  const [filter, parameters = null] = [filters[0], listOf(dictionary.get('DecodeParms'))[0]]
  if (!(filter instanceof PdfName) || filter.name !== 'FlateDecode' || filters.length > 1) {
    throw new UnsupportedPdfError('A stream is packed in another way')
  }
  const unpacked = inflate(data)
  return parameters === null ? unpacked : undoPrediction(unpacked, toDictionary(parameters))
}

/**
 * Both entries may be a single value or a list; a missing one becomes an empty list.
 */
const listOf = (value: PdfValue = null): PdfValue[] =>
  Array.isArray(value) ? value : value === null ? [] : [value]

function inflate(data: Buffer): Buffer {
  try {
    // Exceeding the limit throws, like damaged data does.
    return inflateSync(data, { maxOutputLength: MAX_UNPACKED_BYTES })
  } catch (cause) {
    throw new UnsupportedPdfError('A stream cannot be unpacked', { cause })
  }
}

const SAME = 0
const ABOVE = 2

/**
 * Restores the rows of a table, which are often stored as the difference to the row above because that compresses
 * better.
 */
function undoPrediction(data: Buffer, parameters: PdfDictionary): Buffer {
  const predictor = toWholeNumber(parameters.get('Predictor') ?? 1)
  if (predictor === 1) return data
  const columns = toWholeNumber(parameters.get('Columns') ?? 1)
  // Other parameters can change how many bytes a row has, which is taken to be `columns` here.
  const isOdd = [...parameters.keys()].some((name) => name !== 'Predictor' && name !== 'Columns')
  if (predictor < 10 || columns === 0 || isOdd) {
    throw new UnsupportedPdfError('A stream is predicted in another way')
  }
  // Each stored row has one more byte in front, its kind. With 3 columns, 8 bytes give 2 rows; an
  // incomplete last row is dropped.
  const rows = Math.floor(data.length / (columns + 1))
  const result = Buffer.alloc(rows * columns)
  for (let row = 0; row < rows; row++) {
    const kind = data[row * (columns + 1)]
    if (kind !== SAME && kind !== ABOVE) throw new UnsupportedPdfError('A row is predicted in another way')
    for (let place = row * columns; place < (row + 1) * columns; place++) {
      const above = kind === ABOVE ? (result[place - columns] ?? 0) : 0
      // `row + 1` skips the kinds so far: with 3 columns, place 3 comes from byte 5. The buffer
      // keeps sums modulo 256, so 250 + 10 gives 4.
      result[place] = (data[place + row + 1] ?? 0) + above
    }
  }
  return result
}
