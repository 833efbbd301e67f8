// Caches what models have read in books until the window closes, so that a run after a failed one requests only what is
// missing.

const MAX_BYTES = 16 * 1024 * 1024 // The answers for one book take about 100 KB.

export class AnswerCache {
  /** The answers, with the least recently used first. */
  readonly #answers = new Map<string, { answer: unknown; bytes: number }>()
  #bytes = 0

  /** Returns a key that covers the model and the whole question. */
  static async keyOf(question: unknown): Promise<string> {
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(JSON.stringify(question)))
    return String.fromCharCode(...new Uint8Array(digest))
  }

  get<T>(key: string): T | undefined {
    const entry = this.#answers.get(key)
    if (!entry) return undefined
    this.#answers.delete(key)
    this.#answers.set(key, entry)
    return entry.answer as T
  }

  set(key: string, answer: unknown) {
    const bytes = 2 * JSON.stringify(answer).length
    this.#answers.set(key, { answer, bytes })
    this.#bytes += bytes
    for (const [oldest, entry] of this.#answers) {
      if (this.#bytes <= MAX_BYTES) return
      this.#answers.delete(oldest)
      this.#bytes -= entry.bytes
    }
  }
}
