interface JoinedSaveOptions<T> {
  /** What is shown now. */
  read(): T
  write(value: T): Promise<unknown>
  /** Takes back what could not be stored. */
  restore(stored: T): void
}

/**
 * Stores a value that is shown before it is stored. One write runs at a time, and changes that come meanwhile go out
 * together in the next one.
 */
export class JoinedSave<T> {
  /** What is on the disk. Whoever reads it from there sets it. */
  stored: T

  readonly #options: JoinedSaveOptions<T>
  /** The write that runs. Never rejects. */
  #running: Promise<void> | undefined
  /** A save that has not read its value yet. */
  #waiting: Promise<void> | undefined

  constructor(options: JoinedSaveOptions<T>) {
    this.#options = options
    this.stored = options.read()
  }

  get isSaving(): boolean {
    return Boolean(this.#waiting ?? this.#running)
  }

  /** Resolves when the present value, or a later one that was made from it, is stored. */
  save(): Promise<void> {
    this.#waiting ??= this.#saveNext()
    return this.#waiting
  }

  /** Resolves when nothing is on its way any more, stored or not. */
  async settled() {
    while (this.isSaving) await Promise.allSettled([this.#waiting, this.#running])
  }

  async #saveNext(): Promise<void> {
    await this.#running
    this.#waiting = undefined
    const value = this.#options.read()
    const write = this.#options.write(value)
    const running = Promise.allSettled([write]).then(() => {
      if (this.#running === running) this.#running = undefined
    })
    this.#running = running
    try {
      await write
      this.stored = value
    } catch (error) {
      if (this.#waiting) return this.#waiting // it writes this change along with a later one
      this.#options.restore(this.stored)
      throw error
    }
  }
}
