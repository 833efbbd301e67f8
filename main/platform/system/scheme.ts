import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { type ProgramResult, run } from '../programs'
import { runPowerShell } from './powershell'

const XDG_MIME_TIMEOUT_MS = 10_000

/**
 * Makes the system open `scheme://` links with this command, the link being its last argument. False on macOS, where
 * only an application bundle can have links of its own. Writes nothing when the registration is up to date.
 */
export async function registerScheme(scheme: string, command: string[], icon = scheme): Promise<boolean> {
  switch (process.platform) {
    case 'darwin':
      return false
    case 'win32':
      await registerOnWindows(scheme, command)
      return true
    default:
      await registerOnLinux(scheme, command, icon)
      return true
  }
}

async function registerOnLinux(scheme: string, command: string[], icon: string): Promise<void> {
  const name = `${scheme}.desktop`
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications')
  const file = join(folder, name)
  const entry = desktopEntry(scheme, command, icon)
  const type = `x-scheme-handler/${scheme}`
  const isWritten = (await readFile(file, 'utf8').catch(() => undefined)) === entry
  if (isWritten && (await xdgMime('query', 'default', type)).output.trim() === name) return

  await mkdir(folder, { recursive: true })
  await writeFile(file, entry)
  const { code, errors } = await xdgMime('default', name, type)
  if (code !== 0) throw new Error(`xdg-mime refused ${type}: ${errors}`)
}

function xdgMime(...args: string[]): Promise<ProgramResult> {
  return run('xdg-mime', args, { timeoutMs: XDG_MIME_TIMEOUT_MS })
}

/** The entry also gives our windows their name and icon, because they have the same class. */
export function desktopEntry(scheme: string, command: string[], icon: string): string {
  return `[Desktop Entry]
Type=Application
Name=Sivu
Exec=${command.map(quoteForEntry).join(' ')} %u
Icon=${icon}
StartupWMClass=${scheme}
MimeType=x-scheme-handler/${scheme};
Categories=Office;
`
}

/** Quoted only where needed: older versions of xdg-open don't understand quotes. */
function quoteForEntry(argument: string): string {
  const literal = argument.replaceAll('%', '%%')
  if (/^[\w%+,./:=@-]+$/.test(literal)) return literal
  const quoted = `"${literal.replace(/["`$\\]/g, '\\$&')}"`
  return quoted.replaceAll('\\', '\\\\') // the file format has escapes of its own
}

async function registerOnWindows(scheme: string, command: string[]): Promise<void> {
  await runPowerShell(REGISTER, JSON.stringify({ scheme, command: windowsCommand(command) }))
}

export function windowsCommand(command: string[]): string {
  return [...command, '%1'].map((argument) => `"${argument}"`).join(' ')
}

const REGISTER = `
  $options = ConvertFrom-Json $text
  $key = 'HKEY_CURRENT_USER\\Software\\Classes\\' + $options.scheme
  $commandKey = $key + '\\shell\\open\\command'
  if ([Microsoft.Win32.Registry]::GetValue($commandKey, '', $null) -ne $options.command) {
    [Microsoft.Win32.Registry]::SetValue($key, '', 'URL:' + $options.scheme)
    [Microsoft.Win32.Registry]::SetValue($key, 'URL Protocol', '')
    [Microsoft.Win32.Registry]::SetValue($commandKey, '', $options.command)
  }`
