import { isInstalled, run } from '../programs'
import type { Clipboard } from '../types'
import { runPowerShell } from './powershell'

/** Writes through one of our pages. Returns false when none has the focus, which the browser requires. */
export type WriteInPage = (text: string) => Promise<boolean>

export function createClipboard(writeInPage?: WriteInPage): Clipboard {
  return {
    async writeText(text) {
      const isWritten = await writeInPage?.(text)
      if (!isWritten) await writeWithProgram(text)
    },
  }
}

async function writeWithProgram(text: string): Promise<void> {
  if (process.platform === 'win32') {
    await runPowerShell('if ($text) { Set-Clipboard -Value $text } else { Set-Clipboard -Value $null }', text)
    return
  }
  const [program, ...args] = process.platform === 'darwin' ? ['pbcopy'] : linuxCommand()
  // pbcopy takes the text's encoding from the locale, which an application started from the desktop doesn't have.
  const env = { ...process.env, LC_CTYPE: 'UTF-8' }
  // The programs of Linux stay in the background, since there a clipboard lives as long as its owner.
  const { code } = await run(program, args, { input: text, env, ignoreOutput: true })
  if (code !== 0) throw new Error(`${program} could not write to the clipboard (code ${code})`)
}

function linuxCommand(): [string, ...string[]] {
  const commands: [string, ...string[]][] = [
    ['xclip', '-selection', 'clipboard', '-in'],
    ['xsel', '--clipboard', '--input'],
  ]
  if (process.env.WAYLAND_DISPLAY) commands.unshift(['wl-copy', '--type', 'text/plain;charset=utf-8'])
  const command = commands.find(([program]) => isInstalled(program))
  if (command) return command
  throw new Error('The clipboard needs the program "wl-copy" (Wayland) or "xclip" (X11). Please install it.')
}
