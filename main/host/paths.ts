// The paths of the application's files and folders. They aren't cached, because folders and workspaces can change.
import { existsSync, mkdirSync } from 'node:fs'
import { createRequire } from 'node:module'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import type { WorkspaceRecord } from '../../bridge/records'
import { readWorkspaceRecords } from './workspace-records'

const DEFAULT_LIBRARY = 'Sivu.library'

/** Set only by developers: the address of the server that builds the window's pages while they are edited. */
export const developmentServer = process.env.SIVU_DEV_SERVER

export const isPackagedApp = !developmentServer

/** The folder of the host's own code. Its bundle is flat, so every module of it lies there. */
export const applicationFolder = import.meta.dirname

/** True in tests and automation, which keep their data apart from the user's. */
export const hasOwnUserData = Boolean(process.env.SIVU_USER_DATA)

export function userDataFolder(): string {
  if (process.env.SIVU_USER_DATA) return resolve(process.env.SIVU_USER_DATA)
  return join(configurationFolder(), 'Sivu')
}

function configurationFolder(): string {
  switch (process.platform) {
    case 'darwin':
      return join(homedir(), 'Library', 'Application Support')
    case 'win32':
      return process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming')
    default:
      return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
  }
}

/** Only the user can open the folder. The files in it therefore get the usual permissions. */
export function createUserDataFolder() {
  mkdirSync(userDataFolder(), { recursive: true, mode: 0o700 })
}

export const resolveUserDataPath = (path: string) => resolve(userDataFolder(), path)

/** `packaged` is relative to the built host, `development` to the project's folder. */
export const resolveResourcePath = (packaged: string, development: string) =>
  isPackagedApp ? resolve(applicationFolder, packaged) : resolve(development)

const nodeFileName = process.platform === 'win32' ? 'node.exe' : 'node'

/** The Node.js that comes with the built application. */
export const bundledNodePath = resolveResourcePath(
  `../node/${nodeFileName}`,
  `./resources/node/${process.platform}/${process.arch}/${nodeFileName}`,
)

/** Returns the script of a thread or child process by its name in `scripts/host-programs.mjs`. */
export const hostProgramPath = (name: string) =>
  resolveResourcePath(`../programs/${name}.mjs`, `node_modules/.cache/sivu/programs/${name}.mjs`)

/** Returns the folder of an npm package. `require.resolve` would fail for packages that don't export their root. */
export function resolveLibrary(name: string): string {
  const parents = createRequire(import.meta.url).resolve.paths(name) ?? []
  const folder = parents
    .map((parent) => join(parent, name))
    .find((path) => existsSync(join(path, 'package.json')))
  if (!folder) throw new Error(`The library ${name} is not installed`)
  return folder
}

export const applicationIcon = resolveResourcePath(
  '../window/icons/blue_icon.png',
  './ui/public/icons/blue_icon.png',
)

export const settingsPath = () => resolveUserDataPath('SivuData/setting.json')
export const workspaceListPath = () => resolveUserDataPath('SivuData/workspace/workspace.json')
export const lastGoodWorkspaceListPath = () =>
  resolveUserDataPath('SivuData/workspace/workspace.last-good.json')
export const defaultLibraryPath = () => resolveUserDataPath(DEFAULT_LIBRARY)

export interface AppPath {
  path: string
  exist: boolean
}

/** The folders that the host keeps, in the order in which they are created. */
export function getAppPaths() {
  const entry = (path: string): AppPath => ({ path, exist: existsSync(path) })
  const userData = (path: string) => entry(resolveUserDataPath(path))
  return {
    basePath: resolveResourcePath('../../', './'),
    templates: userData('templates'),
    bundles: userData('bundles'),
    temp: userData('temp'),
    model: userData('models'),
    imageLibrary: userData('imageLibrary'),
    /** Looked up only for those who ask for it, because the drive of the library may take long to answer. */
    get library() {
      return entry(currentLibraryPath())
    },
    log: userData('logs'),
    aiPlugin: userData('integration'),
    vector: userData('vectorStore'),
    sivuData: userData('SivuData'),
    locales: userData('locales'),
  }
}

export type AppFolder = Exclude<keyof ReturnType<typeof getAppPaths>, 'basePath'>

/** Returns the current workspace's library. A missing one counts too, as long as its parent folder exists. */
function currentLibraryPath(): string {
  const current = readWorkspaceList().find((workspace) => workspace.isCurrent)
  return current?.path && existsSync(dirname(current.path)) ? current.path : defaultLibraryPath()
}

/** Returns an empty list when the stored one is missing or damaged, so that the host can start. */
export function readWorkspaceList(): WorkspaceRecord[] {
  try {
    return parseWorkspaceList()
  } catch {
    return []
  }
}

/** Returns the last good list when the stored one is damaged. Throws when both are. */
export function parseWorkspaceList(): WorkspaceRecord[] {
  const path = workspaceListPath()
  if (!existsSync(path)) return []
  const workspaces = readWorkspaceRecords(path) ?? readWorkspaceRecords(lastGoodWorkspaceListPath())
  if (!workspaces) throw new SyntaxError(`${path} is damaged`)
  return workspaces
}

/** Returns the library of a workspace. Without an id, or for an unknown one, it is that of the current workspace. */
export function getWorkspaceLibraryPath(workspaceId?: string): string {
  // Throws for a damaged list, because files for another library must not end up in the default one.
  const workspaces = parseWorkspaceList()
  const named = workspaceId ? workspaces.find((one) => one.workspaceId === workspaceId) : undefined
  const workspace = named ?? workspaces.find((one) => one.isCurrent)
  // The folder may be missing. If its drive is unplugged, nothing may be written into another library instead.
  return workspace?.path || defaultLibraryPath()
}
