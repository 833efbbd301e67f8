/*
 * Turns settings of unknown shape into a complete configuration, or throws if a field has the
 * wrong type. Missing texts become empty ones, a login inside the address is moved out, and the
 * remote folder becomes an absolute path.
 */
import { basename, posix } from 'node:path'
import { z } from 'zod'
import { moveLoginOutOfAddress } from '../../../base/address-login'

const text = z
  .string()
  .nullish()
  .transform((value) => value ?? '')

const schema = z.object({
  id: text,
  credentials: z.object({ url: text, username: text, password: text }),
  localPath: text,
  remotePath: text,
  strategy: text,
  conflictStrategy: text,
  options: z.object({ conflictStrategy: text, syncHiddenFiles: z.unknown().optional() }).nullish(),
})

export type ParsedSyncConfig = ReturnType<typeof parseSyncConfig>

export function parseSyncConfig(config: unknown) {
  const parsed = schema.safeParse(config)
  if (!parsed.success) throw new Error(`The sync settings are not valid: ${z.prettifyError(parsed.error)}`)
  const { id, credentials, localPath, remotePath, strategy, conflictStrategy, options } = parsed.data
  // An empty `conflictStrategy` gives way to the one in `options`, and an unknown word to "newer".
  // Hidden files need exactly `true`.
  return {
    id,
    credentials: moveLoginOutOfAddress(credentials),
    localPath,
    remoteRoot: toRemoteRoot(remotePath.trim() || getDefaultRemotePath(localPath)),
    strategy,
    rule: z
      .enum(['local', 'remote', 'newer'])
      .catch('newer')
      .parse(conflictStrategy || options?.conflictStrategy),
    syncHiddenFiles: options?.syncHiddenFiles === true,
  }
}

/**
 * A library at "/home/me/Sivu.library" goes to "/Sivu.library".
 */
const getDefaultRemotePath = (localPath: string) => `/${basename(localPath)}`

/** Returns the path with a leading and without a final slash. ".." can't lead above the server's address. */
const toRemoteRoot = (path: string) => posix.resolve('/', path.replaceAll('\\', '/'))
