// Which paths in the input of a tool lie beyond what the agent may reach.
import { realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { isRecord } from '../../../base/values'
import { isStrictlyInside } from '../../host'
import { agentSkillsFolder } from '../home'
import type { ToolContext } from '../tools/tool'

export type PathScope = Pick<ToolContext, 'workspacePath' | 'typedPaths' | 'temporaryOutputs'>

const pathLikeKeys = new Set(
  'path file filepath target destination cwd dir directory output file_path notebook_path'.split(' '),
)

/** Returns the first such path as the input spells it. Links are resolved before a path is judged. */
export async function findEscapingPath(input: unknown, scope: PathScope): Promise<string | undefined> {
  const { workspacePath, typedPaths, temporaryOutputs } = scope
  for (const path of pathsIn(input)) {
    const target = await realPathOf(resolve(workspacePath, path.replace(/^~(?=$|\/)/, homedir())))
    const roots = await Promise.all(
      [workspacePath, agentSkillsFolder(), ...typedPaths, ...temporaryOutputs].map(realPathOf),
    )
    if (!roots.some((root) => root === target || isStrictlyInside(root, target))) return path
  }
}

function pathsIn(value: unknown, key = ''): string[] {
  if (typeof value === 'string') return pathLikeKeys.has(key.toLowerCase()) ? [value] : []
  if (Array.isArray(value)) return value.flatMap((element) => pathsIn(element, key))
  return isRecord(value) ? Object.entries(value).flatMap(([name, field]) => pathsIn(field, name)) : []
}

/** Of a path that doesn't exist yet, the part that does is resolved. */
const realPathOf = (path: string): Promise<string> =>
  realpath(path).catch(async () =>
    dirname(path) === path ? path : join(await realPathOf(dirname(path)), basename(path)),
  )
