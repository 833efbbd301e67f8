// One running application for each folder of user data. A later start hands its command line to the first and ends.
// The start script asks here before it loads anything else, so only what Node.js brings along may be imported.
import { createHash } from 'node:crypto'
import { chmodSync, linkSync, lstatSync, mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { createConnection, createServer, type Server, type Socket } from 'node:net'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

export interface Instance {
  /** Command lines of later starts, those included that came before anybody listened. */
  onSecondStart(listener: (argv: string[]) => void): void
  /** Lets another process become the instance: needed before a relaunch. */
  release(): void
}

const ANSWER_TIMEOUT_MS = 5000 // an instance that is just starting may be busy for a moment
const RETRY_MS = 10
const LONGEST_SOCKET_PATH_BYTES = 100 // Linux takes 107, macOS 103
const TAKEN = 'taken'

const held = new Map<string, Instance>()

/** Undefined when another instance runs already; it has taken over our command line. Asking again changes nothing. */
export async function claimInstance(folder: string, argv: string[]): Promise<Instance | undefined> {
  const place = resolve(folder)
  const ours = held.get(place)
  if (ours) return ours

  mkdirSync(place, { recursive: true, mode: 0o700 })
  const claim = process.platform === 'win32' ? claimPipe : claimSocket
  for (;;) {
    const outcome = await claim(place, argv)
    if (outcome === 'handed over') return undefined
    if (outcome !== 'try again') {
      held.set(place, outcome)
      return outcome
    }
    await wait(RETRY_MS)
  }
}

type Outcome = Instance | 'handed over' | 'try again'
type Answer = 'taken' | 'nobody there' | 'unclear'

/** Windows ends a pipe with its process, and lets nobody but the same user write to it. */
async function claimPipe(folder: string, argv: string[]): Promise<Outcome> {
  const pipe = pipeName(folder)
  const answer = await handOver(pipe, argv)
  if (answer !== 'nobody there') return answer === 'taken' ? 'handed over' : 'try again'
  const server = createServer()
  const isOurs = await listen(server, pipe)
  return isOurs ? new RunningInstance(folder, server, () => {}) : 'try again'
}

export function pipeName(folder: string): string {
  const name = createHash('sha256').update(folder.toLowerCase()).digest('hex').slice(0, 32)
  return `\\\\.\\pipe\\sivu-${name}`
}

/** Elsewhere it is a socket file, which outlives a crash. */
async function claimSocket(folder: string, argv: string[]): Promise<Outcome> {
  const path = join(folder, 'instance.sock')
  const seen = identityOf(path)
  const answer = seen ? await handOver(path, argv) : 'nobody there'
  if (answer !== 'nobody there') return answer === 'taken' ? 'handed over' : 'try again'
  if (seen) removeDead(path, seen)

  // Under its final name the socket must be listening from the first moment, or another start would take it for dead.
  const draft = `${path}.${Math.random().toString(36).slice(2)}`
  const server = createServer()
  await listen(server, draft)
  chmodSync(draft, 0o600)
  const isOurs = link(draft, path)
  rmSync(draft)
  if (!isOurs) {
    server.close()
    return 'try again'
  }
  const identity = identityOf(path)
  return new RunningInstance(folder, server, () => {
    if (identityOf(path) === identity) rmSync(path, { force: true })
  })
}

/**
 * Two starts may find the same dead socket, and the slower one must not remove the living socket that has replaced it
 * meanwhile. So only who gets to give that very socket a second name may remove it.
 */
function removeDead(path: string, dead: string) {
  const grave = `${path}.${dead}`
  if (!link(path, grave)) return removeAbandoned(grave)
  if (identityOf(grave) === dead) rmSync(path, { force: true })
  rmSync(grave)
}

/** The second name lasts for microseconds, unless its maker died in between. */
function removeAbandoned(grave: string) {
  const made = lstatSync(grave, { throwIfNoEntry: false })?.ctimeMs
  if (made !== undefined && made < Date.now() - 1000) rmSync(grave, { force: true })
}

/** False when the new name is taken, or the old one gone. */
function link(path: string, newPath: string): boolean {
  try {
    linkSync(path, newPath)
    return true
  } catch (error) {
    if (['EEXIST', 'ENOENT'].includes(codeOf(error))) return false
    throw error
  }
}

/** Inode numbers are used again at once, hence the time. */
function identityOf(path: string): string | undefined {
  const stats = lstatSync(path, { throwIfNoEntry: false, bigint: true })
  return stats && `${stats.ino}-${stats.mtimeNs}`
}

function handOver(address: string, argv: string[]): Promise<Answer> {
  return withShortPath(
    address,
    (path) =>
      new Promise((resolve, reject) => {
        const connection = createConnection(path)
        let answer = ''
        connection.setEncoding('utf8')
        connection.setTimeout(ANSWER_TIMEOUT_MS, () => {
          connection.destroy()
          reject(new Error('Sivu is running already, but does not answer'))
        })
        connection.on('connect', () => connection.write(`${JSON.stringify(argv)}\n`))
        connection.on('data', (text) => {
          answer += text
        })
        connection.on('error', (error) => {
          if (['ENOENT', 'ECONNREFUSED'].includes(codeOf(error))) resolve('nobody there')
          else if (!['EAGAIN', 'ECONNRESET', 'EPIPE'].includes(codeOf(error))) reject(error)
        })
        connection.on('close', () => resolve(answer === TAKEN ? 'taken' : 'unclear'))
      }),
  )
}

/** False when somebody else listens there. */
function listen(server: Server, address: string): Promise<boolean> {
  return withShortPath(
    address,
    (path) =>
      new Promise((resolve, reject) => {
        server.once('listening', () => resolve(true))
        server.once('error', (error) => (codeOf(error) === 'EADDRINUSE' ? resolve(false) : reject(error)))
        server.listen(path)
      }),
  )
}

/** The system cuts or refuses long socket paths. A link of our own, gone a moment later, leads to the same folder. */
async function withShortPath<T>(path: string, use: (path: string) => Promise<T>): Promise<T> {
  if (process.platform === 'win32' || Buffer.byteLength(path) <= LONGEST_SOCKET_PATH_BYTES) return use(path)
  const detour = mkdtempSync('/tmp/sivu-')
  try {
    symlinkSync(join(path, '..'), join(detour, 'u'))
    return await use(join(detour, 'u', path.slice(path.lastIndexOf('/') + 1)))
  } finally {
    rmSync(detour, { recursive: true, force: true })
  }
}

function codeOf(error: unknown): string {
  return (error as NodeJS.ErrnoException).code ?? ''
}

class RunningInstance implements Instance {
  readonly #folder: string
  readonly #server: Server
  readonly #removeTraces: () => void
  readonly #outOfOrder: string[][] = []
  #listener: (argv: string[]) => void = (argv) => this.#outOfOrder.push(argv)

  constructor(folder: string, server: Server, removeTraces: () => void) {
    this.#folder = folder
    this.#server = server
    this.#removeTraces = removeTraces
    server.unref() // being the instance is no reason to stay alive
    server.on('connection', (connection) => this.#receive(connection))
    process.once('exit', removeTraces)
  }

  onSecondStart(listener: (argv: string[]) => void) {
    this.#listener = listener
    for (const argv of this.#outOfOrder.splice(0)) listener(argv)
  }

  release() {
    this.#removeTraces()
    process.off('exit', this.#removeTraces)
    held.delete(this.#folder)
    this.#server.close()
  }

  #receive(connection: Socket) {
    let text = ''
    connection.setEncoding('utf8')
    connection.on('error', () => {}) // the other start has ended early
    connection.on('data', (chunk) => {
      text += chunk
      if (!text.endsWith('\n')) return
      connection.end(TAKEN)
      this.#listener(JSON.parse(text))
    })
  }
}
