// Knows the folder of the video projects, and checks whether a path is one of them.
import { join, resolve, sep } from 'node:path'
import { getAppPaths, pathExists } from '../../host'

export const projectsRoot = () => join(getAppPaths().sivuData.path, 'hyperframes-projects')

export function isInsideProjectsRoot(path: string): boolean {
  const root = resolve(projectsRoot())
  return resolve(path) === root || resolve(path).startsWith(root + sep)
}

/** Returns the absolute path of the project. */
export async function requireProject(path: string): Promise<string> {
  const project = resolve(path)
  if (!isInsideProjectsRoot(project)) throw new Error('Project path is outside Sivu Hyperframes projects')
  if (!(await pathExists(join(project, 'hyperframes.json')))) {
    throw new Error('Missing Hyperframes project config')
  }
  return project
}
