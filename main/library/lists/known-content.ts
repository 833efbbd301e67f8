// Holds the version of a file that the window has, which is hardly ever needed again. Compressed, a list of records
// takes a small part of the memory of its objects.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { promisify } from 'node:util'
import { deflateRaw, inflateRaw } from 'node:zlib'
import { jsonSlices, parseJson } from '../../host'

export class KnownContent {
  #packed: Buffer | undefined

  /** The value must not be changed any more. */
  constructor(private value: unknown) {}

  get isPacked() {
    return this.#packed !== undefined
  }

  /** Compresses the value in another thread. `stored` is the text of a file with this content, if there is one. */
  async pack(stored?: Buffer) {
    if (this.isPacked) return // A second call may have waited for the disk while the first one packed.
    const packed: Buffer = await promisify(deflateRaw)(stored ?? (await this.#toText()), { level: 1 })
    this.#packed = packed
    this.value = undefined
  }

  /** Returns a copy of the value, as if it had been stored and read again. */
  async read(): Promise<unknown> {
    return parseJson(this.#packed ? await promisify(inflateRaw)(this.#packed) : await this.#toText())
  }

  async #toText(): Promise<Buffer> {
    const slices: Buffer[] = []
    for (const slice of jsonSlices(this.value, 0)) {
      slices.push(Buffer.from(slice))
      await nextTurn() // Serialising a long list in one go would block the host.
    }
    return Buffer.concat(slices)
  }
}
