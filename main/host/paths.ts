// Where everything lies. Nothing here is cached: folders come and go, and so does the current workspace.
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

/** Tests and trials keep their data apart from the user's. */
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

/** Others on this machine have no business in it. Everything below is as open as the user's own habits make it. */
export function createUserDataFolder() {
  mkdirSync(userDataFolder(), { recursive: true, mode: 0o700 })
}

export const resolveUserDataPath = (path: string) => resolve(userDataFolder(), path)

/** A resource lies elsewhere beside the built application than in the project's own folder. */
export const resolveResourcePath = (packaged: string, development: string) =>
  isPackagedApp ? resolve(applicationFolder, packaged) : resolve(development)

const nodeFileName = process.platform === 'win32' ? 'node.exe' : 'node'

/** The Node.js that the built application brings along. */
export const bundledNodePath = resolveResourcePath(
  `../node/${nodeFileName}`,
  `./resources/node/${process.platform}/${process.arch}/${nodeFileName}`,
)

/** A thread or child process of our own, by its name in `scripts/host-programs.mjs`. */
export const hostProgramPath = (name: string) =>
  resolveResourcePath(`../programs/${name}.mjs`, `node_modules/.cache/sivu/programs/${name}.mjs`)

/** The folder of one of the application's npm packages. Not `require.resolve`: a package need not export its root. */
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
    library: entry(currentLibraryPath()),
    log: userData('logs'),
    aiPlugin: userData('integration'),
    vector: userData('vectorStore'),
    sivuData: userData('SivuData'),
    locales: userData('locales'),
  }
}

export type AppFolder = Exclude<keyof ReturnType<typeof getAppPaths>, 'basePath'>

/** The current workspace's library, also when that folder itself has gone missing but the one around it has not. */
function currentLibraryPath(): string {
  const current = readWorkspaceList().find((workspace) => workspace.isCurrent)
  return current?.path && existsSync(dirname(current.path)) ? current.path : defaultLibraryPath()
}

/** Empty when there is no list, or none that can be read: a damaged list must not keep the host from starting. */
export function readWorkspaceList(): WorkspaceRecord[] {
  try {
    return parseWorkspaceList()
  } catch {
    return []
  }
}

/** In place of a damaged list, the last good one. Fails when both are damaged. */
export function parseWorkspaceList(): WorkspaceRecord[] {
  const path = workspaceListPath()
  if (!existsSync(path)) return []
  const workspaces = readWorkspaceRecords(path) ?? readWorkspaceRecords(lastGoodWorkspaceListPath())
  if (!workspaces) throw new SyntaxError(`${path} is damaged`)
  return workspaces
}

/** The library of the named workspace; of the current one without a name, or for one that is not listed. */
export function getWorkspaceLibraryPath(workspaceId?: string): string {
  // Fails for a damaged list: the default library must not take in what belongs to another one.
  const workspaces = parseWorkspaceList()
  const named = workspaceId ? workspaces.find((one) => one.workspaceId === workspaceId) : undefined
  const workspace = named ?? workspaces.find((one) => one.isCurrent)
  // A missing folder stays named: on an unplugged drive nothing may be written into another library.
  return workspace?.path || defaultLibraryPath()
}
