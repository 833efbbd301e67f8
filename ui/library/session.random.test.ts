// Runs changes, reloads, writes of the host and switches of the workspace at the same time, in hundreds of random
// orders. No record may be lost, stored twice or written into another workspace. The name of a record begins with its
// workspace.
import { beforeEach, expect, test, vi } from 'vitest'
import { WorkspaceSession } from './session'

const RUNS = 500
const STEPS = 40

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})

/**
 * Applying the same change twice leaves one copy, at the front.
 */
const add = (record: string) => (list: string[]) => [record, ...list.filter((other) => other !== record)]

class Run {
  readonly disk: Record<string, string[]> = { A: [], B: [], C: [] }
  current = 'A'
  /** The records whose promises have resolved. */
  readonly stored: string[] = []
  /**
   * The session waits for the run's own random delays, so its timing depends on the seed too.
   */
  readonly session = new WorkspaceSession({ next: () => this.randomDelay(), skip() {} })
  readonly list = this.session.list<string[]>({
    name: 'records',
    initial: [],
    // The workspace is fixed when loading starts, and the list is read between two delays. `write`
    // replaces the array on the disk instead of changing it, so the list read here stays as it
    // was.
    load: async () => {
      const workspace = this.current
      await this.randomDelay()
      const list = this.disk[workspace] as string[]
      await this.randomDelay()
      this.failSometimes()
      return list
    },
    // A save replaces the whole list, unlike the writes of the host below, which change whatever
    // is on the disk by then.
    save: (list) => this.write(() => list),
  })
  #records = 0
  #writing = Promise.resolve()

  constructor(private seed: number) {}

  /** Writes run one after the other, in the workspace that was current when they were requested. */
  write(change: (list: string[]) => string[]) {
    const workspace = this.current
    const writing = this.#writing.then(async () => {
      await this.randomDelay()
      this.failSometimes()
      this.disk[workspace] = change(this.disk[workspace] as string[])
    })
    // A failed write must not stop the ones queued after it. The caller still gets the error
    // through `writing`.
    this.#writing = writing.catch(() => {})
    return writing
  }

  readonly actions = [
    async () => {
      // A list that is not open would refuse the change.
      if (!this.list.isOpen) return
      const record = this.newRecord()
      await this.session.change(this.list, add(record))
      this.stored.push(record)
    },
    async () => {
      const workspace = this.current
      const record = this.newRecord()
      await this.write(add(record))
      // After a switch the list in the window belongs to another workspace and must not receive
      // the record.
      if (workspace === this.current) this.session.adopt(this.list, add(record))
      this.stored.push(record)
    },
    () => this.session.reload(),
    () =>
      this.session.whileHostWrites(async () => {
        const record = this.newRecord()
        await this.write(add(record))
        this.stored.push(record)
      }),
    async () => {
      await this.session.leave()
      // Reached only if leaving succeeded. Otherwise the run stays in its workspace.
      this.current = 'ABC'[this.random(3)] as string
      await this.randomDelay()
      await this.session.enter()
    },
  ]

  /**
   * One counter serves all workspaces, as in A0, B1, A2, so no two records of a run are equal.
   */
  newRecord = () => this.current + this.#records++

  async randomDelay() {
    for (let turns = this.random(4); turns > 0; turns--) await new Promise(setImmediate)
  }

  failSometimes() {
    if (this.random(12) === 0) throw new Error('Simulated disk error')
  }

  random(limit: number) {
    // The same seed gives the same numbers, from 0 to `limit` - 1. Seed 1 becomes 1103527590,
    // about 0.51 of the range, which is 2 for a limit of 4.
    this.seed = (this.seed * 1103515245 + 12345) % 2 ** 31
    return Math.floor((this.seed / 2 ** 31) * limit)
  }
}

test('no order of events loses, doubles or misplaces a record', async () => {
  for (let seed = 1; seed <= RUNS; seed++) {
    const run = new Run(seed)
    const { session, list, disk } = run
    await session.enter()
    const actions: Promise<void>[] = []
    // Of the ten numbers drawn, 0 to 5 select the first action, and 6, 7, 8 and 9 select one of
    // the other four each.
    for (let step = 0; step < STEPS; step++) {
      // Most steps are changes, as in real use.
      const action = run.actions[Math.max(0, run.random(10) - 5)] as () => Promise<void>
      // Not awaited, so that the actions overlap. Errors are expected here, and `stored` tells
      // which records have to survive.
      actions.push(action().catch(() => {}))
      await run.randomDelay()
    }
    await Promise.all(actions)
    // The reload and the flush can meet simulated errors too, so both are repeated until no list
    // has failed.
    do {
      await session.reload()
      await session.flush()
    } while (session.failed.length)

    const everything = Object.entries(disk).flatMap(([workspace, records]) => {
      expect(
        records.filter((record) => !record.startsWith(workspace)),
        `run ${seed}`,
      ).toEqual([])
      return records
    })
    expect(everything, `run ${seed}`).toHaveLength(new Set(everything).size)
    // Checked in one direction only: a record whose promise was rejected may still be on the disk.
    expect(
      run.stored.filter((record) => !everything.includes(record)),
      `run ${seed}`,
    ).toEqual([])
    // The order is left out of the comparison, but the window and the disk must hold the same
    // records.
    expect(list.value.toSorted(), `run ${seed}`).toEqual(disk[run.current]?.toSorted())
  }
})
