import type { AnnotationRecord } from '../../../base/pdf/types'
import type { AnnotationStore } from './annotation-store'

/** The annotations of one step as they were before it; undefined where there was none. */
interface Step {
  before: Map<string, AnnotationRecord | undefined>
  /** What was done: changes of one kind that follow each other closely are one step. */
  kind: string
  time: number
}

const MAX_STEPS = 100
const ONE_MOVE_MS = 300 // a slider changes the same thing again and again; two strokes of the pen are further apart

/** Takes back what the user has done to the annotations, step by step, and does it again. */
export class AnnotationHistory {
  #done: Step[] = []
  #undone: Step[] = []

  constructor(private readonly store: AnnotationStore) {}

  /** To be called right before the change. */
  note(ids: string[], kind: string) {
    const last = this.#done.at(-1)
    const time = Date.now()
    this.#undone = []
    if (last && isContinued(last, { ids, kind, time })) last.time = time
    else this.#done = [...this.#done, { ...{ kind, time }, before: this.#current(ids) }].slice(-MAX_STEPS)
  }

  clear() {
    this.#done = []
    this.#undone = []
  }

  /** Returns the ids of the annotations that are as before again. */
  undo(): string[] {
    return this.#move(this.#done, this.#undone)
  }

  redo(): string[] {
    return this.#move(this.#undone, this.#done)
  }

  #move(from: Step[], to: Step[]): string[] {
    const step = from.pop()
    if (!step) return []
    const ids = [...step.before.keys()]
    const before = this.#current(ids)
    const isEmpty = ids.every((id) => step.before.get(id) === before.get(id)) // a text box without a word
    if (isEmpty) return this.#move(from, to)
    to.push({ ...step, before, kind: '' }) // what is done next is a step of its own
    const dateModified = new Date().toISOString() // the newest change counts, also on another computer
    const records = [...step.before.values()].filter((record) => record !== undefined)
    this.store.apply(
      records.map((record) => ({ ...record, dateModified })),
      ids.filter((id) => !step.before.get(id)),
    )
    return ids
  }

  #current(ids: string[]): Step['before'] {
    const records = new Map(this.store.list.map((record) => [record.id, record]))
    return new Map(ids.map((id) => [id, records.get(id)]))
  }
}

function isContinued({ before, kind, time }: Step, next: { ids: string[]; kind: string; time: number }) {
  const isSame =
    kind === next.kind && next.ids.length === before.size && next.ids.every((id) => before.has(id))
  return isSame && (kind === TYPING || next.time - time < ONE_MOVE_MS)
}

/** Text boxes are made and filled in one step, however long one thinks about the next word. */
export const TYPING = 'text'
