// Everything at once, in hundreds of orders: whatever the window and the host do meanwhile, no record is lost, none is
// stored twice, and none strays into another workspace. Records are named after the workspace they belong to.
import { beforeEach, expect, test, vi } from 'vitest'
import { WorkspaceSession } from './session'

const RUNS = 500
const STEPS = 40

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})

const add = (record: string) => (list: string[]) => [record, ...list.filter((other) => other !== record)]

class Run {
  readonly disk: Record<string, string[]> = { A: [], B: [], C: [] }
  current = 'A'
  /** What somebody was told is stored. */
  readonly stored: string[] = []
  readonly session = new WorkspaceSession({ next: () => this.aWhile(), skip() {} })
  readonly list = this.session.list<string[]>({
    name: 'records',
    initial: [],
    load: async () => {
      const workspace = this.current
      await this.aWhile()
      const list = this.disk[workspace] as string[]
      await this.aWhile()
      this.failNowAndThen()
      return list
    },
    save: (list) => this.write(() => list),
  })
  #records = 0
  #writing = Promise.resolve()

  constructor(private seed: number) {}

  /** Writes follow each other, and go to the workspace that was current when they were asked for. */
  write(change: (list: string[]) => string[]) {
    const workspace = this.current
    const writing = this.#writing.then(async () => {
      await this.aWhile()
      this.failNowAndThen()
      this.disk[workspace] = change(this.disk[workspace] as string[])
    })
    this.#writing = writing.catch(() => {})
    return writing
  }

  readonly deeds = [
    async () => {
      if (!this.list.isOpen) return
      const record = this.newRecord()
      await this.session.change(this.list, add(record))
      this.stored.push(record)
    },
    async () => {
      const workspace = this.current
      const record = this.newRecord()
      await this.write(add(record))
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
      this.current = 'ABC'[this.upTo(3)] as string
      await this.aWhile()
      await this.session.enter()
    },
  ]

  newRecord = () => this.current + this.#records++

  async aWhile() {
    for (let turns = this.upTo(4); turns > 0; turns--) await new Promise(setImmediate)
  }

  failNowAndThen() {
    if (this.upTo(12) === 0) throw new Error('The disk is moody')
  }

  upTo(limit: number) {
    this.seed = (this.seed * 1103515245 + 12345) % 2 ** 31
    return Math.floor((this.seed / 2 ** 31) * limit)
  }
}

test('no order of events loses, doubles or misplaces a record', async () => {
  for (let seed = 1; seed <= RUNS; seed++) {
    const run = new Run(seed)
    const { session, list, disk } = run
    await session.enter()
    const deeds: Promise<void>[] = []
    for (let step = 0; step < STEPS; step++) {
      // Mostly changes, as in life.
      const deed = run.deeds[Math.max(0, run.upTo(10) - 5)] as () => Promise<void>
      deeds.push(deed().catch(() => {}))
      await run.aWhile()
    }
    await Promise.all(deeds)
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
    expect(
      run.stored.filter((record) => !everything.includes(record)),
      `run ${seed}`,
    ).toEqual([])
    expect(list.value.toSorted(), `run ${seed}`).toEqual(disk[run.current]?.toSorted())
  }
})
