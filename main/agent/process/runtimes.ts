// Finds the Node.js that runs the agent, and the Python whose path the agent gets in its environment.
import { existsSync } from 'node:fs'
import { bundledNodePath, runProcess } from '../../host'

const PROBE_TIMEOUT_MS = 5000

export interface NodeRuntimeInfo {
  executable: string
  version: string
  source: 'bundled' | 'current' | 'system'
}

export interface PythonRuntimeInfo {
  executable: string
  version: string
}

export async function resolveNodeRuntime(): Promise<NodeRuntimeInfo> {
  const bundledVersion =
    existsSync(bundledNodePath) && (await probeCommandVersion(bundledNodePath, ['--version']))
  if (bundledVersion) return { executable: bundledNodePath, version: bundledVersion, source: 'bundled' }
  // An upgrade of Node.js may have removed the file while the host runs.
  if (existsSync(process.execPath)) {
    return { executable: process.execPath, version: process.version, source: 'current' }
  }
  const version = await probeCommandVersion('node', ['--version'])
  if (!version) throw new Error('Node runtime not found.')
  return { executable: 'node', version, source: 'system' }
}

const PYTHON_COMMANDS: Partial<Record<NodeJS.Platform, [string, ...string[]][]>> = {
  darwin: [['python3'], ['/usr/bin/python3']],
  win32: [['py', '-3'], ['python']],
}

let knownPython: PythonRuntimeInfo | undefined

/**
 * Prefers Python 3.10 or later. Only a found runtime is cached, because the user may install a missing one at any
 * time.
 */
export async function findPythonRuntime(): Promise<PythonRuntimeInfo | undefined> {
  knownPython ??= await probePython()
  return knownPython
}

async function probePython(): Promise<PythonRuntimeInfo | undefined> {
  let older: PythonRuntimeInfo | undefined
  for (const [executable, ...args] of PYTHON_COMMANDS[process.platform] ?? [['python3']]) {
    const version = await probeCommandVersion(executable, [...args, '-V'])
    if (!version) continue
    if (isRecentPython(version)) return { executable, version }
    older ??= { executable, version }
  }
  return older
}

function isRecentPython(version: string): boolean {
  const [, major = 0, minor = 0] = /python\s+(\d+)\.(\d+)/i.exec(version)?.map(Number) ?? []
  return major > 3 || (major === 3 && minor >= 10)
}

/**
 * Returns the first line that the command prints, or undefined when the command is missing, fails or takes too long.
 */
export async function probeCommandVersion(command: string, args: string[]): Promise<string | undefined> {
  const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS)
  const result = await runProcess(command, args, { signal }).catch(() => undefined)
  if (result?.code !== 0) return undefined
  return `${result.stdout}${result.stderr}`.trim().split('\n', 1)[0]?.trim() || undefined
}
