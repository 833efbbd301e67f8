// Allows one running application for each folder of user data. A later start hands its command line to the first and
// ends. The start script uses this module before the npm packages are installed, so it may not import any.
import { createHash } from 'node:crypto'
import { chmodSync, linkSync, lstatSync, mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { createConnection, createServer, type Server, type Socket } from 'node:net'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

export interface Instance {
  /** The listener gets the command lines of later starts, including those that came before it was set. */
  onSecondStart(listener: (argv: string[]) => void): void
  /** Lets another process become the instance: needed before a relaunch. */
  release(): void
}

const ANSWER_TIMEOUT_MS = 5000 // an instance that is just starting may be busy for a moment
const RETRY_MS = 10
const LONGEST_SOCKET_PATH_BYTES = 100 // Linux takes 107, macOS 103
const TAKEN = 'taken'

const held = new Map<string, Instance>()

/** Returns undefined when another instance is running. It then gets the command line. Later calls return the same. */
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

/** Windows removes a pipe when its process ends, and lets only the same user write to it. */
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

/** Other systems use a socket file, which stays behind after a crash. */
async function claimSocket(folder: string, argv: string[]): Promise<Outcome> {
  const path = join(folder, 'instance.sock')
  const seen = identityOf(path)
  const answer = seen ? await handOver(path, argv) : 'nobody there'
  if (answer !== 'nobody there') return answer === 'taken' ? 'handed over' : 'try again'
  if (seen) removeStaleSocket(path, seen)

  // The socket gets its final name only when it is listening, or another start would take it for a leftover.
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
 * Removes the socket of a crashed instance. Two starts can find the same one, and the slower start must not remove the
 * new socket that has replaced it. A second name for the old socket serves as a lock, because only one start can create
 * it.
 */
function removeStaleSocket(path: string, dead: string) {
  const lock = `${path}.${dead}`
  if (!link(path, lock)) return removeStaleLock(lock)
  if (identityOf(lock) === dead) rmSync(path, { force: true })
  rmSync(lock)
}

/** A lock exists for microseconds. An older one was left behind by a process that was killed. */
function removeStaleLock(lock: string) {
  const made = lstatSync(lock, { throwIfNoEntry: false })?.ctimeMs
  if (made !== undefined && made < Date.now() - 1000) rmSync(lock, { force: true })
}

/** Returns false when the new name exists already, or the old one no longer does. */
function link(path: string, newPath: string): boolean {
  try {
    linkSync(path, newPath)
    return true
  } catch (error) {
    if (['EEXIST', 'ENOENT'].includes(codeOf(error))) return false
    throw error
  }
}

/** Identifies a socket file. Inode numbers are soon reused, so the time belongs to it. */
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

/** Returns false when another process listens at the address. */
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

/** Systems refuse long socket paths, so `use` gets a short one that leads to the folder through a temporary link. */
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
  readonly #cleanUp: () => void
  readonly #pendingStarts: string[][] = []
  #listener: (argv: string[]) => void = (argv) => this.#pendingStarts.push(argv)

  constructor(folder: string, server: Server, cleanUp: () => void) {
    this.#folder = folder
    this.#server = server
    this.#cleanUp = cleanUp
    server.unref() // The server alone must not keep the process running.
    server.on('connection', (connection) => this.#receive(connection))
    process.once('exit', cleanUp)
  }

  onSecondStart(listener: (argv: string[]) => void) {
    this.#listener = listener
    for (const argv of this.#pendingStarts.splice(0)) listener(argv)
  }

  release() {
    this.#cleanUp()
    process.off('exit', this.#cleanUp)
    held.delete(this.#folder)
    this.#server.close()
  }

  #receive(connection: Socket) {
    let text = ''
    connection.setEncoding('utf8')
    connection.on('error', () => {}) // The other start has ended early.
    connection.on('data', (chunk) => {
      text += chunk
      if (!text.endsWith('\n')) return
      connection.end(TAKEN)
      this.#listener(JSON.parse(text))
    })
  }
}
