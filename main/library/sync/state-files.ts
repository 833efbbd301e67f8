// Where the host keeps what it knows about earlier syncs: one folder for each library, in the user's data.
import { createHash } from 'node:crypto'
import { join, resolve } from 'node:path'
import { removeInside, resolveUserDataPath } from '../../host'

const stateFolder = () => resolveUserDataPath('sync')

const toName = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 16)

/** `remote` tells the account and the folder on the server apart from all others. */
export function stateFiles(library: string, remote: string) {
  const stem = join(stateFolder(), toName(resolve(library)), toName(remote))
  return { ledger: `${stem}.ledger`, lockToken: `${stem}.lock` }
}

/** After a restore: the next sync would otherwise take the restored state for fresh edits. */
export const dropLedgers = (library: string): Promise<void> =>
  removeInside(stateFolder(), toName(resolve(library)))
