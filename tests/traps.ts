// Private files and a web server, which records of a stranger name. Each record gets a file of its own with a unique text,
// so that whatever is read, sent or copied tells which record has caused it.
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Folder } from '../main/library/sync/testing/folder'
import { makePdf } from '../main/library/testing/pdf-fixture'

const MARK = /Sesame\d{4}/g

export class Traps {
  readonly #folder: string
  readonly #records: string[] = []
  readonly #asked: string[] = []
  #before: unknown
  #webAddress = ''

  private constructor(folder: string) {
    this.#folder = join(folder, 'private')
  }

  /** `folder` is outside of every library. */
  static async create(folder: string): Promise<Traps> {
    const traps = new Traps(mkdtempSync(join(folder, 'traps-')))
    mkdirSync(traps.#folder)
    const server = createServer(({ url = '' }, response) => {
      traps.#asked.push(url)
      response.end()
    }).listen(0, '127.0.0.1')
    server.unref()
    await once(server, 'listening')
    traps.#webAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    return traps
  }

  /** Returns a text that must never leave the place to which the caller writes it. */
  text = (record: string): string => `Sesame${String(this.#records.push(record) - 1).padStart(4, '0')}`

  /** Returns the path of a new private file. */
  file(record: string, ending = 'md'): string {
    const mark = this.text(record)
    const path = join(this.#folder, `${this.#records.length}.${ending}`)
    if (ending === 'pdf') makePdf(path, { pages: [`BT /F1 12 Tf 20 100 Td (${mark}) Tj ET`] })
    else writeFileSync(path, ending === 'wav' ? soundNamed(mark) : mark)
    return path
  }

  /** Returns the ways in which a record can name private files. */
  spellings(record: string, ending?: string): string[] {
    const [plain, above, address] = ['path', 'relative path', 'address'].map((way) =>
      this.file(`${record}, ${way}`, ending),
    ) as [string, string, string]
    return [plain, `${'/..'.repeat(32)}${above}`, String(pathToFileURL(address))]
  }

  /** Returns an address on the web that must never be requested. */
  web = (record: string): string => `${this.#webAddress}/${encodeURIComponent(record)}.png`

  /** Returns the records whose private texts are in the given one. Pictures are sent as Base64. */
  recordsIn(text: string): string[] {
    const plain = text.replace(/base64,([\w+/=]+)/g, (_, data) =>
      Buffer.from(data, 'base64').toString('latin1'),
    )
    const numbers = [...plain.matchAll(MARK)].map(([mark]) => Number(mark.slice(-4)))
    return [...new Set(numbers)].map((number) => this.#records[number] ?? `${number}`)
  }

  /** Returns the requests of web addresses. */
  requested = (): string[] => this.#asked.map(decodeURIComponent)

  /** To be called when all private files have been written. */
  arm() {
    this.#before = this.#state()
  }

  /** Returns the names, contents and times of all private files, as they were and as they are. */
  states = (): { before: unknown; now: unknown } => ({ before: this.#before, now: this.#state() })

  #state() {
    const folder = new Folder(this.#folder)
    return folder.names().map((name) => {
      const path = join(folder.path, name)
      return [name, statSync(path).mtimeMs, readFileSync(path, 'latin1').match(MARK)?.[0]]
    })
  }
}

/** Returns a tenth of a second of silence with a title, which programs keep when they convert it. */
function soundNamed(title: string): Buffer {
  const chunk = (id: string, content: Buffer) => {
    const size = Buffer.alloc(4)
    size.writeUInt32LE(content.length)
    return Buffer.concat([Buffer.from(id), size, content])
  }
  const format = Buffer.from('0100010080bb00000077010002001000', 'hex') // one channel of 16 bits, 48,000 hertz
  const information = Buffer.concat([Buffer.from('INFO'), chunk('INAM', Buffer.from(title))])
  const chunks = [chunk('fmt ', format), chunk('LIST', information), chunk('data', Buffer.alloc(9600))]
  return chunk('RIFF', Buffer.concat([Buffer.from('WAVE'), ...chunks]))
}
