// Gives tests two libraries in one host that sync with the same folder of a server, like two computers.
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, vi } from 'vitest'
import type { SyncConfig } from '../../../../bridge/records'
import { resolveUserDataPath } from '../../../host'
import { updateWorkspaceList } from '../../workspaces/workspace-list'
import { Folder } from './folder'
import { Relay } from './relay'
import { account, type ServerKind, startServer, type WebdavServer } from './servers'
import { createSyncHandlers } from './sync-handlers'

let testCount = 0

/** Must be called at the top of a file or a `describe`. Every test gets fresh libraries and a fresh remote folder. */
export function twoLibraries(kind: ServerKind) {
  let server: WebdavServer
  let remotePath = ''
  const peers = {
    ...createSyncHandlers(),
    ...({} as { a: Folder; b: Folder; remote: Folder; relay: Relay }),
    configOf: (library: Folder, more: Partial<SyncConfig> = {}): SyncConfig => ({
      id: 'sync',
      localPath: library.path,
      remotePath,
      strategy: 'both',
      credentials: { url: peers.relay.url, ...account },
      ...more,
    }),
    trySync: async (library: Folder, more?: Partial<SyncConfig>) =>
      peers.handlers['sync.start'](peers.configOf(library, more), library === peers.a ? 'first' : 'second'),
    /** Throws when the sync fails. */
    async sync(library: Folder, more?: Partial<SyncConfig>) {
      const { success, error } = await peers.trySync(library, more)
      if (!success) throw new Error(error)
    },
  }

  beforeAll(async () => {
    server = await startServer(kind)
    peers.relay = await Relay.start(server.url)
  })
  afterAll(() => {
    peers.relay.dispose()
    return server.stop()
  })
  beforeEach(async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const name = `test ${++testCount}`
    remotePath = `/书 ${name}/Books.library`
    peers.remote = new Folder(join(server.files, remotePath))
    peers.a = await addLibrary(`${name} A`)
    peers.b = await addLibrary(`${name} B`)
    peers.relay.reset()
    peers.pushes.length = 0
  })
  return peers
}

async function addLibrary(name: string): Promise<Folder> {
  // Names that have a meaning inside a library must not matter above it.
  const path = resolveUserDataPath(`epub/parse/${name}.library`)
  mkdirSync(path, { recursive: true })
  await updateWorkspaceList((list) => [
    ...list,
    { workspaceId: name, name, path, icon: '', describe: '', isCurrent: false },
  ])
  return new Folder(path)
}
