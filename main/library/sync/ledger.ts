// Stores what a library and a remote folder last agreed on, so that a sync can tell which side has changed.
//
// The file is a journal with one line for each change of an entry, and is compacted when a sync ends. Before a sync
// overwrites anything, it notes what both sides hold. If it is then interrupted, the next sync recognises the content
// that has already reached the other side, and doesn't take it for an edit.
import { appendFileSync } from 'node:fs'
import { type FileHandle, open, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { z } from 'zod'
import { appLogger, ensureFolder, inSlices, replaceFile } from '../../host'
import type { Digests } from './merge/digests'

/** The stamps of a file on both sides at the last sync. While they stay the same, the file isn't read. */
export interface Stamps {
  local?: string
  remote?: string
}

export interface LedgerEntry {
  agreed: Digests
  /** The parts in which a side differed from `agreed` at the last sync. */
  local: Digests
  remote: Digests
  stamps: Stamps
}

const ABSENT = ''
const EMPTY_ENTRY: LedgerEntry = { agreed: new Map(), local: new Map(), remote: new Map(), stamps: {} }
const LINES_AT_ONCE = 200

const digests = z.array(z.tuple([z.string(), z.string()])).transform((pairs) => new Map(pairs))
const stamps = z.object({ local: z.string().optional(), remote: z.string().optional() })
const lineSchema = z.tuple([
  z.string(),
  z.object({ agreed: digests, local: digests, remote: digests, stamps }),
])

export class Ledger {
  #journal: FileHandle | undefined

  private constructor(
    private readonly file: string,
    private readonly entries: Map<string, LedgerEntry>,
  ) {}

  /** A missing or damaged ledger counts as empty. */
  static async open(file: string): Promise<Ledger> {
    await ensureFolder(dirname(file))
    const text = await readFile(file, 'utf8').catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error
      return ''
    })
    const lines = text.split('\n')
    const unfinishedLine = lines.pop()
    const entries = await parseLines(lines)
    const ledger = new Ledger(file, entries ?? new Map())
    if (unfinishedLine || !entries) await ledger.#compact()
    return ledger
  }

  get(path: string): LedgerEntry {
    return this.entries.get(path) ?? EMPTY_ENTRY
  }

  /** Returns whether both sides were equal when they last had these stamps. */
  isUnchanged(path: string, { local, remote }: Stamps): boolean {
    const entry = this.get(path)
    const isSettled = !entry.local.size && !entry.remote.size
    return isSettled && entry.stamps.local === local && entry.stamps.remote === remote
  }

  /**
   * Returns what both sides last agreed on. Content that an interrupted sync has copied from one side to the other
   * counts as agreed.
   */
  baseOf(path: string, local: Digests, remote: Digests): Map<string, string> {
    const entry = this.get(path)
    const base = new Map(entry.agreed)
    const adoptCrossed = (seen: Digests, otherSide: Digests) => {
      for (const [part, digest] of seen) {
        if ((otherSide.get(part) ?? ABSENT) !== digest) continue
        if (digest === ABSENT) base.delete(part)
        else base.set(part, digest)
      }
    }
    adoptCrossed(entry.remote, local)
    adoptCrossed(entry.local, remote)
    return base
  }

  /** Notes what both sides hold. Parts in which they are equal are agreed from then on. */
  async note(path: string, local: Digests, remote: Digests, stamps: Stamps = {}) {
    const agreed = this.baseOf(path, local, remote)
    for (const [part, digest] of local) if (remote.get(part) === digest) agreed.set(part, digest)
    for (const part of agreed.keys()) if (!local.has(part) && !remote.has(part)) agreed.delete(part)
    await this.#set(path, { agreed, local: changes(agreed, local), remote: changes(agreed, remote), stamps })
  }

  async noteStamps(path: string, stamps: Stamps) {
    const entry = this.get(path)
    await this.#set(path, { ...entry, stamps: { ...entry.stamps, ...stamps } })
  }

  async forget(path: string) {
    await this.#set(path, EMPTY_ENTRY)
  }

  /** Never throws, because the journal already holds everything. */
  async close() {
    if (!this.#journal) return
    try {
      await this.#journal.close()
      await this.#compact()
    } catch (error) {
      appLogger.warn('The sync ledger was not compacted:', error)
    }
  }

  async #set(path: string, entry: LedgerEntry) {
    this.#journal ??= await open(this.file, 'a')
    // Each file needs three short lines. An asynchronous write would take far longer than these writes themselves.
    appendFileSync(this.#journal.fd, toLine(path, entry))
    this.entries.set(path, entry)
  }

  #compact() {
    const entries = [...this.entries]
    return replaceFile(this.file, function* () {
      for (let start = 0; start < entries.length; start += LINES_AT_ONCE) {
        const slice = entries.slice(start, start + LINES_AT_ONCE)
        yield slice.map(([path, entry]) => toLine(path, entry)).join('')
      }
    })
  }
}

function toLine(path: string, { agreed, local, remote, stamps }: LedgerEntry): string {
  return `${JSON.stringify([path, { agreed: [...agreed], local: [...local], remote: [...remote], stamps }])}\n`
}

/**
 * Returns undefined when a line is damaged, because an older line of the same path would be taken for the latest one.
 */
async function parseLines(lines: string[]): Promise<Map<string, LedgerEntry> | undefined> {
  const entries = new Map<string, LedgerEntry>()
  try {
    for await (const line of inSlices(lines, LINES_AT_ONCE))
      entries.set(...lineSchema.parse(JSON.parse(line)))
    return entries
  } catch {
    appLogger.warn('The sync ledger is damaged and counts as empty')
    return undefined
  }
}

function changes(agreed: Digests, side: Digests): Digests {
  const changed = new Map<string, string>()
  for (const [part, digest] of side) if (agreed.get(part) !== digest) changed.set(part, digest)
  for (const part of agreed.keys()) if (!side.has(part)) changed.set(part, ABSENT)
  return changed
}
