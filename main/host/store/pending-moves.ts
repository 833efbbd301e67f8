// Moves many prepared files to their targets, all or none. The moves are first written to disk, so that the next start
// can finish them if the host is killed.
import { existsSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { appLogger } from '../diagnostics/logger'
import { resolveUserDataPath } from '../paths'
import { createUuid } from '../uuid'
import { ensureFolder, removeFile, settled, writeJson } from './json-file'

/** The parent folders of the three paths must exist and be on the same disk. */
export interface Move {
  staged: string
  target: string
  /** The path to which the present file at `target` is moved. */
  kept?: string
}

interface Note {
  stagingFolder: string
  moves: Move[]
}

const notesFolder = () => resolveUserDataPath('pending-moves')

/**
 * `prepare` fills the staging folder, which is removed afterwards. When this function throws, no target has changed.
 */
export async function moveAllOrNone(stagingFolder: string, prepare: () => Promise<Move[]>): Promise<void> {
  const notePath = join(notesFolder(), `${createUuid()}.json`)
  const note = (moves: Move[]) => writeJson(notePath, { stagingFolder, moves } satisfies Note)
  const removeStaged = () => rm(stagingFolder, { recursive: true, force: true })
  const cleanUp = async () => {
    await removeStaged()
    await removeFile(notePath)
  }
  await ensureFolder(notesFolder())
  await note([]) // If the host is killed now, the next start removes the half-filled folder.
  const begun: Move[] = []
  try {
    await removeStaged() // An earlier restore can have left files, if its drive was unplugged at the start.
    await ensureFolder(stagingFolder)
    const moves = await prepare()
    await note(moves)
    for (const move of moves) {
      await nextTurn()
      await settled(move.target)
      begun.push(move)
      carryOut(move)
    }
  } catch (error) {
    // If this fails too, the note stays, and the next start completes the moves instead.
    for (const move of begun.reverse()) undo(move)
    // The note is removed before the staged files. Otherwise a start after a kill could move only some of them.
    await removeFile(notePath)
    await cleanUp()
    throw error
  }
  await cleanUp()
}

/** Must run before any stored file is read. Never throws: a note that can't be finished stays for the next start. */
export function finishPendingMoves() {
  const names = existsSync(notesFolder()) ? readdirSync(notesFolder()) : []
  for (const name of names.filter((one) => one.endsWith('.json'))) {
    try {
      finish(join(notesFolder(), name))
    } catch (error) {
      appLogger.error('An interrupted restore could not be finished:', error)
    }
  }
}

function finish(notePath: string) {
  const { stagingFolder, moves } = JSON.parse(readFileSync(notePath, 'utf8')) as Note
  if (!existsSync(dirname(stagingFolder))) return // The drive is unplugged.
  for (const move of moves) if (existsSync(move.staged)) carryOut(move)
  rmSync(stagingFolder, { recursive: true, force: true })
  rmSync(notePath)
}

/** Synchronous, so that no request finds the target missing between the two renames. */
function carryOut({ staged, target, kept }: Move) {
  if (kept && !existsSync(kept) && existsSync(target)) renameSync(target, kept)
  renameSync(staged, target)
}

function undo({ staged, target, kept }: Move) {
  if (!existsSync(staged)) renameSync(target, staged)
  if (kept && existsSync(kept)) renameSync(kept, target)
}
