// Two hosts edit at random and sync, sometimes at the same moment, while connections are cut, syncs cancelled and hosts
// killed. `SEED=n` repeats a run.
import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build } from 'vite'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { ConflictStrategy, SyncConfig, SyncResult } from '../../../bridge/records'
import { type Random, seededRandom } from '../testing/random'
import { documentRecord, Folder, trashEntry } from './testing/folder'
import { Relay } from './testing/relay'
import { account, type ServerKind, startServer } from './testing/servers'

const ROUNDS = 14
const DOCUMENT_REPEATS = 10_000 // A document is long enough to be cut in the middle.
/**
 * The built host program and the data folder of each computer lie in here, so removing it after
 * the tests clears up everything at once.
 */
const root = mkdtempSync(join(tmpdir(), 'sivu-random-faults-'))

// The host runs as a forked Node process, so it is first bundled with its dependencies into one
// program that can start from the temporary folder.
beforeAll(async () => {
  const ssr = join(import.meta.dirname, 'testing/syncing-host.ts')
  await build({
    configFile: false,
    logLevel: 'error',
    ssr: { noExternal: true },
    build: { ssr, outDir: join(root, 'program'), copyPublicDir: false },
  })
  // Without this Node would read the bundled `.js` file as CommonJS.
  new Folder(root).write({ 'package.json': { type: 'module' } })
})
afterAll(() => rmSync(root, { recursive: true, force: true }))

test.each<[ConflictStrategy, ServerKind]>([
  ['newer', 'rclone'],
  ['local', 'nginx'],
  ['remote', 'apache'],
])('no edit is lost under "%s" on %s', async (rule, kind) => {
  const seed = Number(process.env.SEED ?? Math.floor(Math.random() * 1e9))
  // The message is changed in place and the same error thrown again, so its stack and the compared
  // values stay intact while the seed is added.
  await playRun(rule, kind, seededRandom(seed)).catch((error) => {
    error.message = `With SEED=${seed}: ${error.message}`
    throw error
  })
})

/**
 * Starts from equal libraries, plays the rounds of edits and disturbed syncs, then lets both
 * computers settle without faults and compares. Each computer reaches the server through its own
 * relay, so a fault for one leaves the other's connection alone.
 */
async function playRun(rule: ConflictStrategy, kind: ServerKind, random: Random) {
  const server = await startServer(kind)
  const remote = new Folder(join(server.files, 'shared'))
  const a = new Computer('A', rule, await Relay.start(server.url))
  const b = new Computer('B', rule, await Relay.start(server.url))
  onTestFinished(async () => {
    await Promise.all([a.dispose(), b.dispose()])
    await server.stop()
  })
  const edits = new Edits(random)
  edits.createDocuments(a.library)
  await a.syncWithoutFaults()
  await b.syncWithoutFaults()

  for (let round = 0; round < ROUNDS; round++) {
    for (const computer of [a, b]) for (let count = random(4); count > 0; count--) edits.make(computer)
    // A alone, B alone or both at the same moment. In the last case one may find the folder locked
    // by the other.
    const syncing = [[a], [b], [a, b]][random(3)] ?? []
    await Promise.all(syncing.map((computer) => computer.syncWithFaults(random)))
    // The three sides may still differ here, but even after a cut or a kill none of them may hold
    // half a file.
    for (const side of [a.library, b.library, remote]) expectWholeFiles(side)
  }

  // A needs a second turn: its first sync can't fetch what B uploads only afterwards.
  for (const computer of [a, b, a]) await computer.syncWithoutFaults()
  expect(b.library.contents()).toEqual(a.library.contents())
  expect(remote.contents()).toEqual(a.library.contents())
  // Once all sides agree, a further sync must upload nothing. Otherwise two devices could go on
  // answering each other's uploads.
  for (const computer of [b, a]) {
    await computer.syncWithoutFaults()
    expect(computer.relay.requests.filter((line) => line.startsWith('PUT'))).toEqual([])
    expect(computer.library.contents()).toEqual(remote.contents())
  }
  edits.expectAllIn(a.library, b.library)
}

/** Reading the contents also parses every JSON file. */
function expectWholeFiles(side: Folder) {
  const contents = side.contents()
  // Every edit writes a value with one ">" at its end, so 10,000 repeats split into 10,001 pieces.
  // A document cut in the middle gives fewer.
  for (const [name, text] of Object.entries(contents))
    if (typeof text === 'string') expect(text.split('>').length, name).toBe(DOCUMENT_REPEATS + 1)
  // A record must not arrive without its document. `slice(1)` drops the first character of the
  // path, as the names in `contents` are relative to the folder.
  for (const { path } of side.list('file.json'))
    expect(Object.keys(contents)).toContain(String(path).slice(1))
}

/** Makes random edits. Each one writes a unique value, by which the test finds it again. */
class Edits {
  /**
   * Shared by both computers, so values are unique and a later edit has the higher `updateTime`,
   * whoever makes it.
   */
  #count = 0
  /**
   * For each file or record that was edited, its editors and the values that no editor has read and overwritten since.
   */
  readonly #things = new Map<string, { file: string; editors: Set<string>; values: string[] }>()
  readonly #isTrashed = new Map<string, boolean>()

  constructor(private readonly random: Random) {}

  /**
   * Both computers edit d0 to d2, but each of the other two is moved by one computer alone. Its
   * last move therefore decides where it must be in the end.
   */
  createDocuments(library: Folder) {
    const ids = ['d0', 'd1', 'd2', 'moved by A', 'moved by B']
    library.write(
      Object.fromEntries(ids.map((id) => [`md/${id}/${id}.md`, '<first>'.repeat(DOCUMENT_REPEATS)])),
    )
    library.write({ 'file.json': ids.map((id) => documentRecord(id, 'md')) })
  }

  make({ name, library }: Computer) {
    // Gives "<A7>", for instance. The brackets keep a search for "<A1>" from matching "<A12>".
    const value = `<${name}${++this.#count}>`
    const id = `d${this.random(3)}`
    // Must run before the file is written, as it looks in the present text for earlier values.
    // Those that this computer can see may be overwritten and are dropped. If B writes "<B2>"
    // without having received "<A1>", both stay in `values` and must be found at the end.
    const announce = (file: string, part = '') => {
      const { editors = [], values = [] } = this.#things.get(file + part) ?? {}
      const unseen = values.filter((earlier) => !library.text(file)?.includes(earlier))
      this.#things.set(file + part, {
        file,
        editors: new Set([...editors, name]),
        values: [...unseen, value],
      })
    }
    const putRecord = (file: string, keyField: string, key: string) => {
      announce(file, key)
      const others = library.list(file).filter((record) => record[keyField] !== key)
      library.write({ [file]: [{ [keyField]: key, value, updateTime: this.#count }, ...others] })
    }
    const edits = [
      () => {
        // Fields are tracked one by one: when A changes field0 and B field1 of the same record,
        // neither may replace the other.
        const field = `field${this.random(3)}`
        announce('file.json', id + field)
        library.changeRecord('file.json', 'fileId', { fileId: id, [field]: value })
      },
      () => {
        announce(`md/${id}/${id}.md`)
        library.write({ [`md/${id}/${id}.md`]: value.repeat(DOCUMENT_REPEATS) })
      },
      () => {
        const record = { ...documentRecord(`new${this.#count}`, 'md'), name: value }
        announce('file.json', record.fileId)
        library.write({
          [record.path]: value.repeat(DOCUMENT_REPEATS),
          'file.json': [record, ...library.list('file.json')],
        })
      },
      () => putRecord('noteData.json', 'noteId', `n${this.random(4)}`),
      () => putRecord(`md/${id}/annotations.json`, 'id', `m${this.random(3)}`),
      () => this.#moveDocument(library, `moved by ${name}`),
    ]
    // The list holds functions, so only the chosen edit runs and draws further random numbers.
    edits[this.random(edits.length)]?.()
  }

  expectAllIn(a: Folder, b: Folder) {
    for (const [thing, { file, editors, values }] of this.#things) {
      // With a single editor there is no conflict, and the value must be in the file itself. With
      // two editors one may have lost, and then a copy kept on either computer will do.
      const replaced = editors.size > 1 ? [...a.replaced(file), ...b.replaced(file)] : []
      const found = [a.text(file), ...replaced].join()
      expect(
        values.filter((value) => !found.includes(value)),
        thing,
      ).toEqual([])
    }
    // A moved document must be in exactly one of the two lists, neither lost nor doubled.
    for (const [id, isTrashed] of this.#isTrashed) {
      const places = [
        a.list('file.json').some(({ fileId }) => fileId === id),
        a.list('trash.json').some((entry) => entry.id === id),
      ]
      expect(places, id).toEqual([!isTrashed, isTrashed])
    }
  }

  /**
   * The first move puts the document in the trash, the next one brings it back, and so on. The old
   * entry is filtered out of both lists first, so no move leaves a duplicate.
   */
  #moveDocument(library: Folder, id: string) {
    const record = documentRecord(id, 'md')
    const isTrashed = !this.#isTrashed.get(id)
    const files = library.list('file.json').filter(({ fileId }) => fileId !== id)
    const trash = library.list('trash.json').filter((entry) => entry.id !== id)
    library.write({
      'file.json': isTrashed ? files : [record, ...files],
      'trash.json': isTrashed ? [trashEntry(record), ...trash] : trash,
    })
    this.#isTrashed.set(id, isTrashed)
  }
}

class Computer {
  readonly library: Folder
  readonly #userData = mkdtempSync(join(root, 'data-'))
  /**
   * Kept from one sync to the next. It is undefined before the first sync and after a kill, and
   * `#sync` then starts a new process.
   */
  #host: ChildProcess | undefined

  constructor(
    readonly name: string,
    private readonly rule: ConflictStrategy,
    readonly relay: Relay,
  ) {
    this.library = new Folder(join(this.#userData, 'Sivu.library'))
    this.library.write({ 'file.json': [] })
  }

  async syncWithoutFaults() {
    this.relay.reset()
    expect(await this.#sync()).toEqual({ success: true })
  }

  /**
   * After a failure it syncs once more. This releases the lock through the stored token, so that the other computer
   * needn't wait.
   */
  async syncWithFaults(random: Random) {
    // Kind 0 cuts the request, 1 cuts the answer, 2 cancels the sync, 3 kills the host, and 4
    // disturbs nothing.
    const [kind, delayMs] = [random(5), random(12)]
    let requestsLeft = random(30)
    let interruption: Promise<unknown> | undefined
    this.relay.reset()
    this.relay.onRequest = (line) => {
      // Locking is never disturbed: a lock whose token doesn't arrive has to expire, which would take a minute.
      if (!this.relay.requests.slice(0, -1).some((one) => one.startsWith('GET')) || line.includes('LOCK'))
        return undefined
      // Counting begins after the first GET. With 2 left, two requests pass and the third is hit.
      // The counter then goes below zero, so at most one fault happens in a sync, and none if it
      // ends sooner.
      if (requestsLeft-- !== 0) return undefined
      if (kind === 2) interruption = wait(delayMs).then(() => this.#host?.send(this.name))
      if (kind === 3) interruption = this.#kill(delayMs)
      // Kinds 2 to 4 have no entry here, so the request itself passes.
      return (['cutRequest', 'cutAnswer'] as const)[kind]
    }
    const result = await this.#sync()
    // A delayed cancel or kill may outlast the sync, and must not strike the next one.
    await interruption
    if (result && kind === 4)
      expect(result.success || result.reason?.code, result.error).toBeOneOf([true, 'otherDeviceSyncs'])
    if (result?.success || result?.reason?.code === 'otherDeviceSyncs') return
    // Every GET is cut, so this sync fetches no file. Its result is ignored.
    this.relay.onRequest = (line) => (line.startsWith('GET') ? 'cutRequest' : undefined)
    await this.#sync()
  }

  async dispose() {
    await this.#kill(0)
    this.relay.dispose()
  }

  /**
   * The exit is awaited before the field is cleared, so no second host starts on the same data
   * while the first still runs.
   */
  async #kill(delayMs: number) {
    const host = this.#host
    if (!host) return
    setTimeout(() => host.kill('SIGKILL'), delayMs)
    await once(host, 'exit')
    this.#host = undefined
  }

  /** Returns undefined when the host was killed. */
  async #sync(): Promise<SyncResult | undefined> {
    if (!this.#host) {
      const env = { ...process.env, SIVU_USER_DATA: this.#userData }
      this.#host = fork(join(root, 'program/syncing-host.js'), {
        env,
        execArgv: [],
        stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      })
      // The first message of a new host only tells that it is ready. Later ones are results.
      await once(this.#host, 'message')
    }
    const host = this.#host
    const config: SyncConfig = {
      id: this.name,
      localPath: this.library.path,
      remotePath: '/shared',
      strategy: 'both',
      conflictStrategy: this.rule,
      credentials: { url: this.relay.url, ...account },
    }
    host.send(config)
    // Either a result or the exit comes first. The exit listener is removed after a result, as the
    // host lives on and would collect one more at each sync.
    return new Promise((resolve) => {
      const onExit = () => resolve(undefined)
      host.once('exit', onExit).once('message', (result: SyncResult) => {
        host.off('exit', onExit)
        resolve(result)
      })
    })
  }
}
