// Opens files and folders in the system's programs. They may come from an imported library or a chat, so a program is
// never started; its folder is shown instead.
import { open, realpath, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { endingOf, isProgramName } from '../../base/program-files'
import type { Shell } from '../platform'

export async function openPath(shell: Shell, path: string): Promise<void> {
  await shell.open((await wouldRun(path)) ? dirname(path) : path)
}

async function wouldRun(path: string): Promise<boolean> {
  const target = await realpath(path)
  if ((await stat(target)).isDirectory()) return isProgramFolder(target)
  if (isProgramName(path) || isProgramName(target) || !endingOf(target)) return true
  return startsLikeProgram(await firstBytes(target))
}

/** Programs and installers of macOS are folders. */
export const isProgramFolder = (path: string): boolean =>
  /\.(?:action|app|mpkg|osx|pkg|prefpane|scptd|workflow)$/i.test(path)

/** Linux decides by the first bytes when it doesn't know the ending of a file. */
const startsLikeProgram = (start: string) => /^(?:#!|MZ|\x7fELF|\s*\[Desktop )/.test(start)

async function firstBytes(path: string): Promise<string> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(64), 0, 64)
    return buffer.toString('latin1', 0, bytesRead)
  } finally {
    await file.close()
  }
}
