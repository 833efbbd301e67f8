/*
 * Picks the program that the host starts as its browser. The variable wins; otherwise the first
 * usual place of the platform that exists is taken, so the order of each list is the order of
 * preference. One function leaves the failure to its caller as `undefined`, the other throws.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'

/** The program of an installed Chromium browser; the variable `SIVU_BROWSER` names another one. */
export function findBrowser(): string {
  const program = findInstalledBrowser()
  if (program) return program
  throw new Error('No Chromium browser was found. Install one, or name its program in SIVU_BROWSER.')
}

/**
 * The variable's value isn't checked for existence, so a wrong path shows up only when the program
 * is started.
 */
export const findInstalledBrowser = (): string | undefined =>
  process.env.SIVU_BROWSER || usualPlaces().find(existsSync)

function usualPlaces(): string[] {
  switch (process.platform) {
    case 'darwin':
      return ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
        (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
      )
    case 'win32':
      return ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap((variable) => {
        const folder = process.env[variable]
        // A 32-bit Windows doesn't set `ProgramFiles(x86)`, and `join` throws when it is given
        // `undefined`.
        if (!folder) return []
        return ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'].map((path) =>
          join(folder, path),
        )
      })
    default:
      return [
        '/usr/lib/chromium/chromium', // The script in /usr/bin would load extensions of the system.
        '/usr/bin/chromium',
        '/usr/bin/chromium-browser',
        '/usr/bin/google-chrome',
        '/usr/bin/microsoft-edge',
      ]
  }
}
