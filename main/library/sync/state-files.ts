// Names the files in which the host remembers earlier syncs. Each library has a folder of its own in the application's
// data.
import { createHash } from 'node:crypto'
import { join, resolve } from 'node:path'
import { removeInside, resolveUserDataPath } from '../../host'

const stateFolder = () => resolveUserDataPath('sync')

const toName = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 16)

/** `remote` identifies the account and the folder on the server. */
export function stateFiles(library: string, remote: string) {
  const stem = join(stateFolder(), toName(resolve(library)), toName(remote))
  return { ledger: `${stem}.ledger`, lockToken: `${stem}.lock`, texts: `${stem}.texts` }
}

/**
 * Must be called when a library is restored or deleted. The next sync would otherwise take the difference for edits.
 */
export const dropLedgers = (library: string): Promise<void> =>
  removeInside(stateFolder(), toName(resolve(library)))
