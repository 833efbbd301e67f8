import { win32 } from 'node:path'
import { type Run, run } from '../programs'

export type RunPowerShell = (script: string, text: string) => Promise<string[]>

/**
 * Runs a fixed script with `text` in its variable $text, and returns the strings that it outputs. Texts are passed as
 * base64, so that nothing in them is run, and the console's code page doesn't change them.
 */
export async function runPowerShell(script: string, text: string, runProgram: Run = run): Promise<string[]> {
  const args = ['-NoProfile', '-NonInteractive', '-STA', '-EncodedCommand', encode(wrap(script))]
  const input = Buffer.from(text, 'utf8').toString('base64')
  const { code, output, errors } = await runProgram(powerShell(), args, { input })
  if (code !== 0) throw new Error(errors || `PowerShell ended with code ${code}`)
  return JSON.parse(Buffer.from(output, 'base64').toString('utf8'))
}

/** By its full path: Windows would look into the working folder first. */
function powerShell(): string {
  const system = process.env.SystemRoot ?? 'C:\\Windows'
  return win32.join(system, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe')
}

function wrap(script: string): string {
  return `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
$text = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String(-join @($input)))
try {
  $answer = @(& {${script}
  } | ForEach-Object { [string]$_ })
  $json = ConvertTo-Json -Compress -InputObject $answer
  [Console]::Out.Write([Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($json)))
} catch {
  [Console]::Error.Write($_.Exception.Message)
  exit 1
}`
}

/** The form that -EncodedCommand takes. */
function encode(script: string): string {
  return Buffer.from(script, 'utf16le').toString('base64')
}
