interface JoinedSaveOptions<T> {
  /** Returns the value that is shown now. */
  read(): T
  write(value: T): Promise<unknown>
  /** Restores the stored value after a failed write. */
  restore(stored: T): void
}

/**
 * Stores a value that is shown before it is stored. One write runs at a time, and changes made meanwhile are combined
 * in the next one.
 */
export class JoinedSave<T> {
  /** The value on the disk. Code that reads a newer one from the disk assigns it here. */
  stored: T

  readonly #options: JoinedSaveOptions<T>
  /** The running write. Never rejects. */
  #running: Promise<void> | undefined
  /** The next save, which has not read its value yet. */
  #waiting: Promise<void> | undefined

  constructor(options: JoinedSaveOptions<T>) {
    this.#options = options
    this.stored = options.read()
  }

  get isSaving(): boolean {
    return Boolean(this.#waiting ?? this.#running)
  }

  /** Resolves when the present value, or a later one that includes it, is stored. */
  save(): Promise<void> {
    this.#waiting ??= this.#saveNext()
    return this.#waiting
  }

  /** Resolves when no write is running or waiting, whether or not the writes succeeded. */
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
      if (this.#waiting) return this.#waiting // The next write includes this change.
      this.#options.restore(this.stored)
      throw error
    }
  }
}
