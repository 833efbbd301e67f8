import { Worker } from 'node:worker_threads'

interface Answer {
  id: number
  result?: unknown
  error?: { name: string; message: string; code?: string }
}

interface Question {
  resolve(result: unknown): void
  reject(error: Error): void
}

const IDLE_MS = 30_000 // a thread occupies memory that the host at rest shall not take

/** Answers questions beside the host: starts with the first one, and ends when no more come. */
export class Thread {
  readonly #questions = new Map<number, Question>()
  #lastId = 0
  #worker: Worker | undefined
  #idle: NodeJS.Timeout | undefined

  constructor(private readonly script: URL | string) {}

  ask<T>(question: object): Promise<T> {
    clearTimeout(this.#idle)
    this.#worker ??= this.#start()
    if (!this.#questions.size) this.#worker.ref()
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      this.#questions.set(id, { resolve: resolve as Question['resolve'], reject })
      this.#worker?.postMessage({ id, ...question })
    })
  }

  #start(): Worker {
    const worker = new Worker(this.script)
    worker.on('message', (answer) => this.#receive(answer))
    worker.on('error', (error) => this.#fail(error))
    return worker
  }

  #receive({ id, result, error }: Answer) {
    const question = this.#questions.get(id)
    this.#questions.delete(id)
    if (error) question?.reject(Object.assign(new Error(error.message), error))
    else question?.resolve(result)
    if (this.#questions.size) return
    this.#worker?.unref() // a process that has nothing else to do may end
    this.#idle = setTimeout(() => this.#end(), IDLE_MS).unref()
  }

  #end() {
    this.#worker?.terminate()
    this.#worker = undefined
  }

  /** A question has brought the thread down, or it could not start; the next question gets a new one. */
  #fail(error: Error) {
    this.#worker = undefined
    for (const question of this.#questions.values()) question.reject(error)
    this.#questions.clear()
  }
}
