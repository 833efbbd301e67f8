// A move takes records from some lists of a workspace into others. Its lists are stored as one step, so that a record is
// never in both lists on the disk, or in none.

/** What a move needs of a `WorkspaceList`. */
interface MovableList {
  readonly valueToSend: unknown
  readonly lastSent: unknown
  readonly sentMoves: readonly ListMove[]
  markStored(change: unknown): void
}

/** Stores lists as one step. */
export type SaveTogether = (values: ReadonlyMap<MovableList, unknown>) => Promise<unknown>

export interface ListMove {
  lists: readonly MovableList[]
  save: SaveTogether
}

/** The save that includes the last change of a list, while it runs. */
const runningSaves = new WeakMap<MovableList, { lastSent: unknown; saving: Promise<unknown> }>()

/** Whether a save of another list, which a move links with this one, is storing this list too. */
export const isSavedWithOthers = (list: MovableList): boolean => runningSaves.has(list)

/**
 * If unsaved moves link the list with others, stores all of them as one step. Returns whether that was the case. Each
 * list of a move calls this, and the first call stores for all.
 */
export async function saveLinkedLists(list: MovableList): Promise<boolean> {
  const newest = list.sentMoves.at(-1)
  if (!newest) return false
  const running = runningSaves.get(list)
  if (running && running.lastSent === list.lastSent) {
    await running.saving
    return true
  }
  const linked = new Set(newest.lists)
  for (const one of linked)
    for (const { lists } of one.sentMoves) for (const other of lists) linked.add(other)
  const sent = [...linked].map((one) => ({ one, lastSent: one.lastSent }))
  const saving = newest.save(new Map([...linked].map((one) => [one, one.valueToSend])))
  for (const { one, lastSent } of sent) runningSaves.set(one, { lastSent, saving })
  try {
    await saving
  } finally {
    for (const one of linked) if (runningSaves.get(one)?.saving === saving) runningSaves.delete(one)
  }
  for (const { one, lastSent } of sent) one.markStored(lastSent)
  return true
}
