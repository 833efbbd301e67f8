import { spawn } from 'node:child_process'
import type { Shell } from '../types'
import { runPowerShell } from './powershell'

const EARLY_FAILURE_MS = 1500

export function createShell(): Shell {
  return { open }
}

async function open(target: string): Promise<void> {
  if (target.startsWith('-')) throw new Error(`"${target}" is neither an address nor a full path`)
  if (process.platform === 'win32') {
    // Unlike cmd's "start" this takes the text as it is, whatever characters it holds.
    await runPowerShell('[void][Diagnostics.Process]::Start($text)', target)
    return
  }
  await launch(process.platform === 'darwin' ? 'open' : 'xdg-open', target)
}

/** Throws only for an early failure, because some openers run as long as the program that they have started. */
function launch(program: string, target: string): Promise<void> {
  const child = spawn(program, [target], { detached: true, stdio: 'ignore' })
  child.unref()
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, EARLY_FAILURE_MS)
    child.on('error', (cause) => {
      clearTimeout(timer)
      reject(new Error(`Opening needs the program "${program}": ${cause.message}`, { cause }))
    })
    child.on('exit', (code) => {
      clearTimeout(timer)
      if (code === 0) resolve()
      else reject(new Error(`${program} found nothing that opens "${target}" (code ${code})`))
    })
  })
}
