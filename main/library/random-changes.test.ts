// Three computers change everything at random. Meanwhile they are killed and frozen, their disks are full, and others have
// left locks. A model keeps what was acknowledged, and is compared with what is stored after each round.
//
// `SEED=n` chooses other operations, and `ROUNDS=n` a longer run.
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build } from 'vite'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { lockPath } from '../host/store/place-file'
import { account, startServer, type WebdavServer } from './sync/testing/servers'
import { seededRandom } from './testing/random'
import { Computer, Refused } from './testing/random-changes/computer'
import { type Fields, Model } from './testing/random-changes/model'
import {
  addFolder,
  chooseOperation,
  importDocument,
  type Operation,
} from './testing/random-changes/operations'

const SEED = Number(process.env.SEED ?? 1)
const ROUNDS = Number(process.env.ROUNDS ?? 1)
const STEPS_PER_ROUND = 100
const LONGEST_PAUSE_MS = 20
const STEPS_PER_FAULT = 40
/** So many operations of one computer can run at the same time. */
const MAX_RUNNING = 4
/** Locks are taken over from a computer that is frozen for more than five seconds. */
const LONGEST_FREEZE_MS = 7000
const LOCKED_LISTS = ['file.json', 'folder.json', 'trash.json', 'noteData.json']
const MAX_MINUTES_PER_ROUND = 4

const root = mkdtempSync(join(tmpdir(), 'sivu-random-changes-'))

beforeAll(async () => {
  const ssr = join(import.meta.dirname, 'testing/random-changes/program.ts')
  await build({
    configFile: false,
    logLevel: 'error',
    ssr: { noExternal: true },
    build: { ssr, outDir: join(root, 'program'), copyPublicDir: false, minify: false },
  })
  writeFileSync(join(root, 'package.json'), '{ "type": "module" }')
})
afterAll(() => rmSync(root, { recursive: true, force: true }))

test.each([
  ['in one folder', false],
  ['in two folders that are synced', true],
])(
  'three computers %s lose nothing that was acknowledged',
  { timeout: ROUNDS * MAX_MINUTES_PER_ROUND * 60_000 },
  async (_, isSynced) => {
    const server = isSynced ? await startServer('rclone') : undefined
    const run = new RandomRun(server)
    onTestFinished(async () => {
      await run.dispose()
      await server?.stop()
    })
    await run.play().catch((error: Error) => {
      error.message += `\nWith SEED=${SEED}:\n${run.steps.join('\n')}`
      throw error
    })
  },
)

class RandomRun {
  /** The steps of the present round. */
  steps: string[] = []
  readonly #random = seededRandom(SEED)
  readonly #model: Model
  readonly #computers: [Computer, Computer, Computer]
  readonly #syncing: Computer[]
  readonly #syncSettings: string[]
  readonly #running = new Set<{ computer: Computer; done: Promise<void> }>()
  /** The latest operation of each computer, until its window shows or refuses it. */
  readonly #undecided = new Map<Computer, number>()
  readonly #disturbed = new Set<Computer>()
  /** Temporary files that nobody has to remove soon. */
  readonly #abandoned = new Set<string>()
  #stepCount = 0

  constructor(server: WebdavServer | undefined) {
    const folder = mkdtempSync(join(root, 'run-'))
    const create = (name: string, library: string) =>
      new Computer(join(folder, name), join(folder, library), join(root, 'program/program.js'))
    const [a, b] = [create('A', 'shared'), create('B', 'shared')]
    const c = create('C', server ? 'own' : 'shared')
    this.#computers = [a, b, c]
    // Of two computers with one folder only one may sync it, because each remembers on its own what the server had.
    this.#syncing = server ? [a, c] : []
    this.#syncSettings = [server?.url ?? '', account.username, account.password]
    this.#model = new Model(Boolean(server))
  }

  async play() {
    const [first] = this.#computers
    for (const computer of this.#computers) await computer.start()
    for (const name of ['one', 'two', 'three', 'four', 'five', 'six'])
      await this.#operate(first, importDocument(name))
    for (let count = 0; count < 3; count++) await this.#operate(first, addFolder)
    await this.#settle()
    for (let round = 0; round < ROUNDS; round++) {
      for (let step = 0; step < STEPS_PER_ROUND; step++) {
        this.#beginStep(this.#pick(this.#computers))
        await wait(this.#random(LONGEST_PAUSE_MS))
      }
      await this.#settle()
    }
    const stored = await this.#damageList()
    await this.#expectNoLeftovers(stored)
  }

  async dispose() {
    await Promise.all(this.#computers.map((computer) => computer.kill()))
  }

  #beginStep(computer: Computer) {
    const runningCount = [...this.#running].filter((one) => one.computer === computer).length
    if (this.#random(STEPS_PER_FAULT) === 0) this.#track(computer, this.#disturb(computer))
    else if (computer.isRunning && !this.#undecided.has(computer) && runningCount < MAX_RUNNING) {
      const syncs = this.#syncing.includes(computer) && this.#random(20) === 0
      const operation: Operation | undefined = syncs
        ? { name: 'sync', args: this.#syncSettings }
        : chooseOperation(this.#model, computer.run, `v${this.#stepCount}`, this.#random)
      if (operation) this.#track(computer, this.#operate(computer, operation))
    }
  }

  #track(computer: Computer, done: Promise<void>) {
    const running = { computer, done }
    this.#running.add(running)
    done.finally(() => this.#running.delete(running)).catch(() => {}) // `#settle` gets the error.
  }

  async #operate(computer: Computer, { name, args, seen = [], changes = {} }: Operation) {
    const step = ++this.#stepCount
    const { run } = computer
    const log = (outcome: string) =>
      this.#log(`${step} ${computer.name} ${name} ${args.join(' ')}: ${outcome}`)
    const fields = Object.assign({}, ...seen.map((id) => this.#model.shownFieldsOf(id)))
    this.#model.begin(step, run, changes)
    log('begins')
    this.#undecided.set(computer, step)
    const onDecided = () => this.#undecided.get(computer) === step && this.#undecided.delete(computer)
    try {
      const result = await computer.ask(name, args, fields, onDecided)
      const isCreated = typeof result === 'string'
      if (isCreated) this.#model.begin(step, run, fieldsOfCreated(result, name, args))
      this.#model.acknowledge(step)
      log(isCreated ? result : 'done')
    } catch (error) {
      if (error instanceof Refused) this.#model.cancel(step)
      else if (name === 'importDocument' || name === 'addFolder') this.#model.uncertainCreations++
      log(String(error))
    } finally {
      onDecided()
    }
  }

  async #disturb(computer: Computer) {
    if (this.#disturbed.has(computer)) return
    this.#disturbed.add(computer)
    const [name, disturb] = this.#pick(Object.entries(this.#faults))
    this.#log(`${computer.name} ${name}`)
    await disturb(computer)
    this.#log(`${computer.name} ${name}: over`)
    this.#disturbed.delete(computer)
  }

  readonly #faults: Record<string, (computer: Computer) => Promise<void>> = {
    'is killed': async (computer) => {
      await computer.kill()
      for (const path of temporaryFiles(computer)) this.#abandoned.add(path)
      await computer.start()
    },
    'is frozen': async (computer) => {
      computer.freeze()
      while (this.#isReplacingList(computer)) {
        computer.thaw()
        await wait(1)
        computer.freeze()
      }
      await wait(this.#random(LONGEST_FREEZE_MS))
      computer.thaw()
    },
    'has a full disk': async (computer) => {
      await computer.ask('fillDisk')
      await wait(this.#random(1000))
      await computer.ask('freeDisk')
    },
    'finds a lock': async ({ library }) => {
      const lock = lockPath(join(library.path, this.#pick(LOCKED_LISTS)))
      const owner = this.#pick(['other-computer 4711', '']) // Earlier versions leave empty locks.
      if (existsSync(lock)) return
      this.#abandoned.add(lock)
      writeFileSync(lock, owner)
    },
  }

  /**
   * Before a computer replaces a list, it checks its lock for the last time. If it froze after that, it would undo what others
   * store meanwhile, which no lock can prevent.
   */
  #isReplacingList = (computer: Computer): boolean =>
    temporaryFiles(computer).some((path) => {
      const [, list] = /^\.(\w+\.json)\.\w+\.tmp$/.exec(basename(path)) ?? []
      return list && path !== lockPath(join(dirname(path), list)) && !this.#abandoned.has(path)
    })

  /** Waits until everything is stored and synced, and compares it with the model. */
  async #settle() {
    this.#log('settling')
    while (this.#running.size) await Promise.all([...this.#running].map(({ done }) => done))
    for (const computer of this.#computers) await computer.ask('settle')
    // A killed computer may still have a lock on the server, which only its own next sync releases.
    for (const computer of this.#syncing) await computer.ask('sync', this.#syncSettings).catch(() => {})
    for (const computer of [...this.#syncing, ...this.#syncing.slice(0, 1)])
      await computer.ask('sync', this.#syncSettings)

    const [a, b, c] = await Promise.all(this.#computers.map((computer) => computer.ask('settle')))
    expect([b, c], 'what the other computers store').toEqual([a, a])
    expect(this.#model.settle(a as Fields), 'differences from the model').toEqual([])
    this.steps = []
  }

  /** After a power cut a list may be empty. Its last good version is as new as the list when the last host has quit. */
  async #damageList(): Promise<Fields> {
    const [computer, ...others] = this.#computers
    const stored = await computer.ask('settle')
    for (const one of this.#computers) await one.quit()
    const list = this.#pick(['file.json', 'folder.json', 'trash.json', 'noteData.json', 'conversations.json'])
    this.#log(`${list} is damaged`)
    computer.library.write({ [list]: '' })
    await computer.start()
    await computer.ask('repair')
    expect(await computer.ask('settle'), 'what is stored after the repair').toEqual(stored)
    for (const other of others) await other.start()
    return stored as Fields
  }

  /** The start of a computer also deletes documents that could not be deleted while its disk was full. */
  async #expectNoLeftovers(stored: Fields) {
    const documents = Object.keys(stored).flatMap((key) => /(.*)\/folder$/.exec(key)?.[1] ?? [])
    for (const computer of this.#computers) {
      const folders = () => readdirSync(join(computer.library.path, 'md')).sort()
      await expect.poll(folders, { message: 'folders of documents' }).toEqual(documents.sort())
      const left = () => temporaryFiles(computer).filter((path) => !this.#abandoned.has(path))
      await expect.poll(left, { message: 'temporary files' }).toEqual([])
    }
  }

  #log(line: string) {
    this.steps.push(`${(performance.now() / 1000).toFixed(2)} ${line}`)
  }

  #pick = <T>(list: readonly T[]) => list[this.#random(list.length)] as T
}

function fieldsOfCreated(id: string, name: string, [documentName = '', folder = '']: string[]) {
  const place = { [`${id}/place`]: 'library' }
  if (name === 'addFolder') return { ...place, [`${id}/name`]: '' }
  return { ...place, [`${id}/name`]: documentName, [`${id}/folder`]: folder }
}

const temporaryFiles = ({ library }: Computer) =>
  library.names().flatMap((name) => (name.endsWith('.tmp') ? join(library.path, name) : []))
