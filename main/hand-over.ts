// Built as a module of its own: the start script asks here first, before it sets up, builds or loads anything.
import { pathToFileURL } from 'node:url'
import { userDataFolder } from './host/paths'
import { findNewerStartScript } from './host/updater/installed-versions'
import { claimInstance } from './platform/instance'

/**
 * Whether an application that runs already has taken over the command line, or an installed update has taken over this
 * process. `version` is that of the asking copy's sources, which may be newer than this build.
 */
export async function handOver(argv: string[], version: string): Promise<boolean> {
  const instance = await claimInstance(userDataFolder(), argv)
  if (!instance) return true
  instance.release()
  const newer = findNewerStartScript(version)
  if (newer) await import(/* @vite-ignore */ pathToFileURL(newer).href)
  return newer !== undefined
}
