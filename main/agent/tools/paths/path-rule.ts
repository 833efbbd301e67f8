// The one rule for every path that the model gives. A sentence in any document can make the model ask for any path, so
// it gets only the workspace, what its tools have made, and what the user has named.
import { isAbsolute, join, parse, resolve } from 'node:path'
import { isAtOrInside, isPlainName, reallyLiesIn, realPathOf } from '../../../host'
import { listWorkspaces } from '../../../library'
import { agentSkillsFolder } from '../../home'
import type { ToolContext } from '../tool'
import { statOf } from './files'
import { LibraryPlaces } from './library-places'

export type PathScope = Pick<ToolContext, 'workspacePath' | 'typedPaths' | 'temporaryOutputs'>

/** Shells and some programs expand such a path to a place that the rule has not checked. */
const EXPANDED_PATH = /^(~[^\s./\\]*([/\\]|$)|file:[/\\])/i

export class PathEscapeError extends Error {
  constructor(value: string) {
    super(`Path escapes workspace boundary: ${value}`)
  }
}

/** Returns the absolute path of a file or folder that may be read. It doesn't have to exist. */
export async function readablePath(value: string, scope: PathScope): Promise<string> {
  const path = await toAbsolute(value, scope)
  const isSkill = () => reallyLiesIn(agentSkillsFolder(), path)
  if (!(await isInScope(path, scope)) && !(await isSkill())) throw new PathEscapeError(value)
  return path
}

/** Returns the absolute path of a file that may be created or replaced, or of a folder that may be filled. */
export async function writablePath(value: string, scope: PathScope): Promise<string> {
  const path = await toAbsolute(value, scope)
  if (!(await isInScope(path, scope)) || (await isReservedPath(path, scope))) throw new PathEscapeError(value)
  return path
}

/** Checks a value that a plugin or a tool will join to a folder, and that must not lead out of it. */
export function requirePlainName(value: string): string {
  if (!isPlainName(value) || value.includes('\\')) throw new PathEscapeError(value)
  return value
}

export async function isReservedPath(path: string, scope: PathScope): Promise<boolean> {
  return (await (await placesAround(path, scope))?.isReserved(path)) ?? false
}

export async function isFolderInUse(folder: string, scope: PathScope): Promise<boolean> {
  if (!(await statOf(folder))?.isDirectory()) return false
  return (await (await placesAround(folder, scope))?.isInUse(folder)) ?? false
}

/**
 * Returns the places of the library that contains the path. A folder that the user typed may lie in another
 * workspace.
 */
async function placesAround(path: string, { workspacePath }: PathScope): Promise<LibraryPlaces | undefined> {
  for (const library of [workspacePath, ...(await listWorkspaces()).map((workspace) => workspace.path)]) {
    if (await reallyLiesIn(library, path)) return LibraryPlaces.read(library)
  }
}

async function toAbsolute(value: string, { workspacePath }: PathScope): Promise<string> {
  const text = value.trim()
  if (EXPANDED_PATH.test(text)) throw new PathEscapeError(value)
  const path = resolve(workspacePath, text)
  if (!isAbsolute(text) || isAtOrInside(workspacePath, path)) return path
  // The tools show a document's `path` as it is stored: relative to the library, with a leading separator.
  const places = await LibraryPlaces.read(workspacePath)
  return places.isListed(text) ? join(workspacePath, text) : path
}

async function isInScope(path: string, scope: PathScope): Promise<boolean> {
  for (const folder of [scope.workspacePath, ...scope.temporaryOutputs, ...scope.typedPaths]) {
    if ((await reallyLiesIn(folder, path)) && !(await isRoot(folder))) return true
  }
  return false
}

async function isRoot(folder: string): Promise<boolean> {
  const real = await realPathOf(folder)
  return parse(real).root === real
}
