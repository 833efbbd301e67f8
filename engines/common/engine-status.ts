// The result of the operation `describeEngines`, which the screen's `EngineTable` shows.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { PluginContext } from '../../base/plugin/context'
import { findProgram, installAdvice, type Program } from './programs'
import type { Text } from './text'

export interface EngineStatus {
  name: string
  licence: string
  /** An empty text if the engine reports none. Undefined if the engine is missing. */
  version?: string
  /** How to get a missing engine, or a warning about one that was found. */
  advice?: Text
}

const VERSION_TIMEOUT_MS = 10_000

/** The version is the first dotted number that the program prints for "--version". */
export async function describeProgram(
  context: PluginContext,
  program: Program,
  knownPath?: string,
): Promise<EngineStatus> {
  const { name, licence } = program
  const path = knownPath ?? (await findProgram(program))
  if (!path) return { name, licence, advice: installAdvice(program) }
  const { stdout } = await context.runProcess(path, ['--version'], {
    signal: AbortSignal.timeout(VERSION_TIMEOUT_MS),
  })
  return { name, licence, version: String(stdout).match(/\d+(\.\d+)+/)?.[0] ?? '' }
}

/** Describes one of the application's npm packages. */
export async function describeLibrary(
  context: PluginContext,
  name: string,
  library: string,
): Promise<EngineStatus> {
  const path = join(context.resolveLibrary(library), 'package.json')
  const { version, license } = JSON.parse(await readFile(path, 'utf8'))
  return { name, version, licence: license }
}
