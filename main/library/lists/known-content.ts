// JSON that is hardly ever needed again: the version of a file that the window has. Packed, a list of records takes a
// small part of the memory of its objects.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { promisify } from 'node:util'
import { deflateRaw, inflateRaw } from 'node:zlib'
import { jsonSlices, parseJson } from '../../host'

export class KnownContent {
  #packed: Buffer | undefined

  /** Nobody may change the value any more. */
  constructor(private value: unknown) {}

  get isPacked() {
    return this.#packed !== undefined
  }

  /** Another thread packs. `stored` is the text of a file with this content, where there is one. */
  async pack(stored?: Buffer) {
    if (this.isPacked) return // A second call may have waited for the disk while the first one packed.
    const packed: Buffer = await promisify(deflateRaw)(stored ?? (await this.#toText()), { level: 1 })
    this.#packed = packed
    this.value = undefined
  }

  /** As it comes out of a file. */
  async read(): Promise<unknown> {
    return parseJson(this.#packed ? await promisify(inflateRaw)(this.#packed) : await this.#toText())
  }

  async #toText(): Promise<Buffer> {
    const slices: Buffer[] = []
    for (const slice of jsonSlices(this.value, 0)) {
      slices.push(Buffer.from(slice))
      await nextTurn() // A long list must not hold up the host.
    }
    return Buffer.concat(slices)
  }
}
