// The steps back and forth of one file's cues. A history is replaced by each step, never changed.
import type { CueLists } from './cue-lists'

export interface EditHistory {
  /** What Reset leads back to. */
  initial: CueLists
  /** From the oldest to the newest. */
  past: readonly CueLists[]
  present: CueLists
  /** From the next to the last. */
  future: readonly CueLists[]
}

const MAX_STEPS = 50

export const startHistory = (lists: CueLists): EditHistory => ({
  initial: lists,
  past: [],
  present: lists,
  future: [],
})

export const recordStep = (history: EditHistory, lists: CueLists): EditHistory => ({
  ...history,
  past: [...history.past, history.present].slice(-MAX_STEPS),
  present: lists,
  future: [],
})

export function undo({ initial, past, present, future }: EditHistory): EditHistory | undefined {
  const previous = past.at(-1)
  return previous && { initial, past: past.slice(0, -1), present: previous, future: [present, ...future] }
}

export function redo({ initial, past, present, future }: EditHistory): EditHistory | undefined {
  const [next, ...later] = future
  return next && { initial, past: [...past, present], present: next, future: later }
}
