// Finds and runs the outside programs that do an engine's work.
import { basename, delimiter, join } from 'node:path'
import { isDiskFull } from '../../base/errors/program-output'
import type { ProcessResult } from '../../base/plugin/host-tools'
import { EngineError } from './errors'
import type { Job } from './jobs'
import { isFile } from './output-files'
import type { Text } from './text'

export interface Program {
  /** The name that is shown to users. */
  name: string
  /**
   * Without ".exe", which `findProgram` adds on Windows.
   */
  command: string
  licence: string
  /**
   * Goes unchanged into the line for `apt install`, so several packages are separated by blanks.
   */
  debianPackages: string
}

/**
 * Searches the folders of PATH in their order and returns the first match, or undefined if there
 * is none.
 */
export async function findProgram({ command }: Program): Promise<string | undefined> {
  const fileName = process.platform === 'win32' ? `${command}.exe` : command
  // Empty entries must go, since joining one with the file name would give a relative path and so
  // search the working folder.
  for (const folder of (process.env.PATH ?? '').split(delimiter).filter(Boolean)) {
    if (await isFile(join(folder, fileName))) return join(folder, fileName)
  }
}

/** Returns the program's path, or throws an error that says how to install the program. */
export async function requireProgram(program: Program): Promise<string> {
  const path = await findProgram(program)
  if (!path) throw new EngineError(installAdvice(program))
  return path
}

/** Throws unless the program exits with 0. Texts must be passed by `input` or in a file, never as arguments. */
export async function runProgram(
  { context, signal, folder }: Job,
  path: string,
  args: readonly string[],
  input?: string | Uint8Array,
): Promise<ProcessResult> {
  // The program runs in the job's folder, so relative paths in `args` start there. The job's
  // signal is passed on so that cancelling reaches the program.
  const result = await context.runProcess(path, args, { signal, input, cwd: folder })
  if (result.code !== 0) throw programFailure(basename(path, '.exe'), result)
  return result
}

/**
 * A full disk gives a plain error with the program's own output, not the advice to try again.
 */
export function programFailure(name: string, { code, signal, stderr }: Omit<ProcessResult, 'stdout'>): Error {
  if (isDiskFull(stderr)) return new Error(stderr)
  // The signal comes first, then the last line of the output, then the exit code. With code 1,
  // "warning" followed by "bad font" gives "bad font", and an empty output gives "1".
  const reason = signal ?? (stderr.trim().split('\n').at(-1)?.trim() || String(code))
  const text = {
    en: `${name} ended unexpectedly (${reason}); please try again.`,
    zh: `${name} 意外退出（${reason}），请重试。`,
    zh_tw: `${name} 意外結束（${reason}），請再試一次。`,
    ja: `${name} が予期せず終了しました（${reason}）。もう一度お試しください。`,
  }
  // The message shows one line only, so the whole output is kept as the cause.
  return new EngineError(text, { cause: stderr })
}

/**
 * Only Linux gets a command to copy; other systems are told which command must be on the search
 * path.
 */
export function installAdvice({ name, command, debianPackages }: Program): Text {
  if (process.platform !== 'linux') {
    return {
      en: `${name} isn't installed; install it so that "${command}" is on the search path.`,
      zh: `未安装 ${name}，请安装它，并确保“${command}”位于搜索路径中。`,
      zh_tw: `尚未安裝 ${name}，請安裝它，並確認「${command}」位於搜尋路徑中。`,
      ja: `${name} がインストールされていません。インストールして「${command}」にパスを通してください。`,
    }
  }
  const line = `sudo apt install ${debianPackages}`
  return {
    en: `${name} isn't installed; get it from your system's packages, for example with "${line}".`,
    zh: `未安装 ${name}，请通过系统的软件包安装，例如运行“${line}”。`,
    zh_tw: `尚未安裝 ${name}，請透過系統的套件安裝，例如執行「${line}」。`,
    ja: `${name} がインストールされていません。システムのパッケージから入手してください（例：「${line}」）。`,
  }
}
