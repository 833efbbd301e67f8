// Describes the application and the machine.

import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { arch, cpus, release } from 'node:os'
import { description, version } from '../../../package.json'
import { readProcessOutput } from '../../platform'

export const application = { name: 'Sivu', version, description, author: 'Sivu' }

/** "Windows" on Linux too, because the services that read reports know only these two names. */
export const osName = process.platform === 'darwin' ? 'macOS' : 'Windows'

export const architecture = arch()

/**
 * Read once, when the module loads; `describeProcessor` can be called here because function
 * declarations are hoisted.
 */
export const processor = describeProcessor(cpus())

/**
 * Takes the model from the first core and counts them all: eight cores named "Core i7 " give "Core
 * i7 (8core)". A blank model or an empty list leaves only the count.
 */
export function describeProcessor(cores: readonly { model: string }[]): string {
  const model = cores[0]?.model.trim()
  return model ? `${model} (${cores.length}core)` : `${cores.length} core`
}

/**
 * On macOS `release()` gives the version of the Darwin kernel, not of the product, so it serves
 * there only as a fallback.
 */
export function osVersion(): string {
  if (process.platform !== 'darwin') return release()
  try {
    const plist = readFileSync('/System/Library/CoreServices/SystemVersion.plist', 'utf8')
    return productVersion(plist) ?? release()
  } catch {
    return release()
  }
}

export const productVersion = (plist: string): string | undefined =>
  /<key>ProductVersion<\/key>\s*<string>([\d.]+)<\/string>/.exec(plist)?.[1]

/**
 * Holds the promise rather than the text, so calls that overlap share one read. A failure is
 * stored too, as "", and isn't tried again.
 */
let machineId: Promise<string> | undefined

/** Returns the machine's identifier from the operating system, or "" when it has none. */
export function getMachineId(): Promise<string> {
  machineId ??= readMachineId().catch(() => '')
  return machineId
}

async function readMachineId(): Promise<string> {
  switch (process.platform) {
    case 'darwin': {
      const stdout = await readProcessOutput('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'])
      return /"IOPlatformUUID" = "([^"]+)"/.exec(String(stdout))?.[1] ?? ''
    }
    case 'win32': {
      const key = 'HKEY_LOCAL_MACHINE\\SOFTWARE\\Microsoft\\Cryptography'
      const stdout = await readProcessOutput('reg', ['query', key, '/v', 'MachineGuid'])
      return /MachineGuid\s+REG_SZ\s+(\S+)/.exec(String(stdout))?.[1] ?? ''
    }
    default: {
      // The second path is read only when reading the first one fails.
      const id = await readFile('/etc/machine-id', 'utf8').catch(() =>
        readFile('/var/lib/dbus/machine-id', 'utf8'),
      )
      // The file's text usually ends with a line break, which isn't part of the identifier.
      return id.trim()
    }
  }
}
