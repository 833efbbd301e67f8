/*
 * Builds a PDF in memory, object by object, with page text drawn from a small seeded generator and
 * then compressed. An object's number is its position in the list, so the catalog, page tree and
 * font must be added first, and each page directly before its content. The objects are finally
 * joined while their byte offsets are counted, since the table at the end of the file must point
 * at each of them.
 */
import { deflateSync } from 'node:zlib'

const LINES_PER_PAGE = 46
const WORDS_PER_LINE = 11
const syllables = 'ka ro mi ten sul da ver li no pra es tu gon wi fal'.split(' ')

/** A book of made-up words, the same at every call. The word "needle" stands on every hundredth page. */
export function makeLongPdf(pageCount: number): Buffer {
  const objects: Buffer[] = []
  const add = (dictionary: string, stream?: Buffer) => {
    const body = stream && Buffer.concat([Buffer.from('\nstream\n'), stream, Buffer.from('\nendstream')])
    objects.push(Buffer.concat([Buffer.from(dictionary), ...(body ? [body] : [])]))
    return objects.length
  }
  // Objects 1 to 3 are the catalog, the page tree and the font. Each page then takes two numbers,
  // so the page with index 2 is object 8.
  const first = 4
  const kids = Array.from({ length: pageCount }, (_, index) => `${first + index * 2} 0 R`)
  add('<< /Type /Catalog /Pages 2 0 R >>')
  add(`<< /Type /Pages /Kids [${kids.join(' ')}] /Count ${pageCount} /MediaBox [0 0 595 842] >>`)
  add('<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >>')
  for (let index = 0; index < pageCount; index++) {
    const content = deflateSync(writePage(index))
    // The page itself becomes object `length + 1` and its content the one after: with three
    // objects present, page 4 refers to content 5.
    add(
      `<< /Type /Page /Parent 2 0 R /Contents ${objects.length + 2} 0 R /Resources << /Font << /F 3 0 R >> >> >>`,
    )
    add(`<< /Length ${content.length} /Filter /FlateDecode >>`, content)
  }
  return join(objects)
}

function writePage(index: number): string {
  const random = startRandom(index + 1)
  const word = () => Array.from({ length: 1 + random(3) }, () => syllables[random(syllables.length)]).join('')
  const lines = Array.from({ length: LINES_PER_PAGE }, () =>
    Array.from({ length: WORDS_PER_LINE }, word).join(' '),
  )
  // Index 99 is the first to match, so a book of fewer than 100 pages has no needle.
  if (index % 100 === 99) lines[LINES_PER_PAGE / 2] = 'here lies the needle'
  return `BT /F 11 Tf 15 TL 60 780 Td ${lines.map((line) => `(${line}) Tj T*`).join('\n')} ET`
}

function startRandom(seed: number) {
  let state = seed * 7919
  return (limit: number) => {
    // The product stays below 2 ** 53, so the arithmetic is exact and the sequence repeats for the
    // same seed.
    state = (state * 48271) % 2147483647
    return state % limit
  }
}

function join(objects: Buffer[]): Buffer {
  const parts = [Buffer.from('%PDF-1.7\n')]
  const places: number[] = []
  let length = parts[0]?.length ?? 0
  for (const [index, object] of objects.entries()) {
    const part = Buffer.concat([Buffer.from(`${index + 1} 0 obj\n`), object, Buffer.from('\nendobj\n')])
    // The offset is noted before the length grows; the first object starts at byte 9, right after
    // the header.
    places.push(length)
    length += part.length
    parts.push(part)
  }
  // An entry must be exactly 20 bytes long, hence the padding and the space before the line break.
  const table = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('')
  const size = objects.length + 1
  const end = `xref\n0 ${size}\n0000000000 65535 f \n${table}trailer << /Size ${size} /Root 1 0 R >>\nstartxref\n${length}\n%%EOF\n`
  return Buffer.concat([...parts, Buffer.from(end)])
}
