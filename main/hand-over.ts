// The start script asks here first, before it sets up, builds or loads anything.
import { pathToFileURL } from 'node:url'
import { userDataFolder } from './host/paths'
import { findNewerStartScript } from './host/updater/installed-versions'
import { HANDED_OVER_LINE, waitForTrial } from './host/updater/trial'
import { cancelLaunch, launch } from './launch'
import { findInstalledBrowser } from './platform/chromium/find-browser'
import { claimInstance } from './platform/instance'

/**
 * Whether an application that runs already has taken over the command line, or an installed update has taken over this
 * process. `version` is that of the asking copy's sources, which may be newer than this build. If neither has, the
 * application's browser starts, while the script looks whether this build is still up to date.
 */
export async function handOver(argv: string[], version: string): Promise<boolean> {
  await waitForTrial()
  const instance = await claimInstance(userDataFolder(), argv)
  if (!instance) {
    console.log(HANDED_OVER_LINE)
    return true
  }
  const newer = findNewerStartScript(version)
  if (newer) {
    instance.release()
    await import(/* @vite-ignore */ pathToFileURL(newer).href)
    return true
  }
  if (!findInstalledBrowser()) {
    instance.release() // The script may install a browser, and the application starts it then.
    return false
  }
  await launch()
  return false
}

/** Ends what `handOver` has begun. Needed before a newer build is loaded. */
export const cancelStart = cancelLaunch
