// Notes about documents for the next start of the host, in a file of the user data.
import { appendFileSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { appLogger, resolveUserDataPath } from '../../host'

/** Each note has its own line, so that a line that was cut short by a crash doesn't damage the others. */
export class DocumentNotes<Note extends object> {
  #notes: Note[] = []

  constructor(private readonly fileName: string) {}

  get all(): readonly Note[] {
    return this.#notes
  }

  add(notes: readonly Note[]) {
    if (!notes.length) return
    this.#notes.push(...notes)
    this.#write((path) => appendFileSync(path, toLines(notes)))
  }

  keep(isKept: (note: Note) => boolean) {
    const kept = this.#notes.filter(isKept)
    if (kept.length === this.#notes.length) return
    this.#notes = kept
    this.#write((path) => (kept.length ? writeFileSync(path, toLines(kept)) : rmSync(path, { force: true })))
  }

  /** Returns the notes of the last run, which are kept until they are dealt with. */
  readLeft(): Note[] {
    const path = resolveUserDataPath(this.fileName)
    const lines = existsSync(path) ? readFileSync(path, 'utf8').split('\n') : []
    const left = lines.flatMap((line) => {
      try {
        return [JSON.parse(line) as Note]
      } catch {
        return []
      }
    })
    this.#notes.push(...left)
    return left
  }

  /** Only logs a failure, because the documents can be stored and deleted without notes. */
  #write(write: (path: string) => void) {
    try {
      write(resolveUserDataPath(this.fileName))
    } catch (error) {
      appLogger.warn(`${this.fileName} could not be written:`, error)
    }
  }
}

const toLines = (notes: readonly object[]) => notes.map((note) => `${JSON.stringify(note)}\n`).join('')
