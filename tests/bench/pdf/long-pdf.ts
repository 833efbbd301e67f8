import { deflateSync } from 'node:zlib'

const LINES_PER_PAGE = 46
const WORDS_PER_LINE = 11
const syllables = 'ka ro mi ten sul da ver li no pra es tu gon wi fal'.split(' ')

/** Returns a book of made-up words, the same at every call. The word "needle" is on every hundredth page. */
export function makeLongPdf(pageCount: number): Buffer {
  const file = new PdfFile()
  const font = file.add('/Type /Font /Subtype /Type1 /BaseFont /Times-Roman')
  for (let index = 0; index < pageCount; index++) file.addPage(`/Font << /F ${font} >>`, writePage(index))
  return file.finish()
}

export interface Picture {
  jpeg: Buffer
  width: number
  height: number
}

/** Each page has its own copy of the picture, as the pages of a scan do. */
export function makeScannedPdf({ jpeg, width, height }: Picture, pageCount: number): Buffer {
  const file = new PdfFile()
  const kind = `/Type /XObject /Subtype /Image /Width ${width} /Height ${height}`
  for (let index = 0; index < pageCount; index++) {
    const image = file.add(`${kind} /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode`, jpeg)
    file.addPage(`/XObject << /I ${image} >>`, '595 0 0 842 0 0 cm /I Do')
  }
  return file.finish()
}

function writePage(index: number): string {
  const random = startRandom(index + 1)
  const word = () => Array.from({ length: 1 + random(3) }, () => syllables[random(syllables.length)]).join('')
  const lines = Array.from({ length: LINES_PER_PAGE }, () =>
    Array.from({ length: WORDS_PER_LINE }, word).join(' '),
  )
  if (index % 100 === 99) lines[LINES_PER_PAGE / 2] = 'here lies the needle'
  return `BT /F 11 Tf 15 TL 60 780 Td ${lines.map((line) => `(${line}) Tj T*`).join('\n')} ET`
}

function startRandom(seed: number) {
  let state = seed * 7919
  return (limit: number) => {
    state = (state * 48271) % 2147483647
    return state % limit
  }
}

const CATALOG = 1
const PAGES = 2

/** Writes a PDF object by object. `add` returns the reference to the new object, such as "7 0 R". */
class PdfFile {
  readonly #parts: Buffer[] = []
  #length = 0
  /** The offset of each object. The first two, the catalog and the list of pages, are written last. */
  readonly #places = [0, 0]
  readonly #pages: string[] = []

  constructor() {
    this.#write('%PDF-1.7\n')
  }

  add(dictionary: string, stream?: Buffer): string {
    const number = this.#places.push(0)
    this.#writeObject(number, dictionary, stream)
    return `${number} 0 R`
  }

  addPage(resources: string, content: string) {
    const stream = this.add('/Filter /FlateDecode', deflateSync(content))
    const parts = `/Contents ${stream} /Resources << ${resources} >>`
    this.#pages.push(this.add(`/Type /Page /Parent ${PAGES} 0 R ${parts}`))
  }

  finish(): Buffer {
    const size = this.#places.length + 1
    const kids = `/Kids [${this.#pages.join(' ')}] /Count ${this.#pages.length}`
    this.#writeObject(CATALOG, `/Type /Catalog /Pages ${PAGES} 0 R`)
    this.#writeObject(PAGES, `/Type /Pages ${kids} /MediaBox [0 0 595 842]`)
    const start = this.#length
    const table = this.#places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`)
    this.#write(`xref\n0 ${size}\n0000000000 65535 f \n${table.join('')}`)
    this.#write(`trailer << /Size ${size} /Root ${CATALOG} 0 R >>\nstartxref\n${start}\n%%EOF\n`)
    return Buffer.concat(this.#parts)
  }

  #writeObject(number: number, dictionary: string, stream?: Buffer) {
    this.#places[number - 1] = this.#length
    this.#write(`${number} 0 obj\n<< ${dictionary}${stream ? ` /Length ${stream.length}` : ''} >>\n`)
    if (stream) this.#write('stream\n', stream, '\nendstream\n')
    this.#write('endobj\n')
  }

  #write(...parts: (string | Buffer)[]) {
    for (const part of parts.map((part) => Buffer.from(part as Buffer))) {
      this.#parts.push(part)
      this.#length += part.length
    }
  }
}
