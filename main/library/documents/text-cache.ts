// Keeps extracted texts in memory, because the agent reads a book in many calls, and each question about it needs its
// whole text.
import { stat } from 'node:fs/promises'
import { sumBy } from 'es-toolkit'

interface Entry {
  /** Identifies the version of the file. */
  stamp: string
  text: Promise<string>
  bytes: number
}

/** Outside this module, only tests use this class. */
export class TextCache {
  /** The least recently used entry comes first. */
  readonly #entries = new Map<string, Entry>()

  constructor(private readonly maxBytes: number) {}

  /** `form` distinguishes the different texts that are made from one file. A failed extraction is not cached. */
  async read(path: string, form: string, extract: (path: string) => Promise<string>): Promise<string> {
    const { size, ctimeNs } = await stat(path, { bigint: true })
    const key = `${form} ${path}`
    const stamp = `${size} ${ctimeNs}`
    const known = this.#entries.get(key)
    const entry = known?.stamp === stamp ? known : { stamp, text: extract(path), bytes: 0 }
    this.#entries.delete(key)
    this.#entries.set(key, entry)
    try {
      const text = await entry.text
      entry.bytes = (key.length + text.length) * 2
      this.#evict(key)
      return text
    } catch (error) {
      if (this.#entries.get(key) === entry) this.#entries.delete(key)
      throw error
    }
  }

  /**
   * Removes old entries. The text that is being read stays, even when it alone exceeds the limit, because its next part
   * will be requested.
   */
  #evict(keptKey: string) {
    let total = sumBy([...this.#entries.values()], ({ bytes }) => bytes)
    for (const [key, { bytes }] of this.#entries) {
      if (total <= this.maxBytes) return
      if (key === keptKey) continue
      this.#entries.delete(key)
      total -= bytes
    }
  }
}

const MAX_CACHE_BYTES = 64 * 1024 * 1024 // Sixty books of 300 pages fit, so that all of them can be searched.

export const textCache = new TextCache(MAX_CACHE_BYTES)
