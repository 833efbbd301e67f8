// Called by the start script before it sets up, builds or loads anything else.
import { pathToFileURL } from 'node:url'
import { userDataFolder } from './host/paths'
import { findNewerStartScript } from './host/updater/installed-versions'
import { HANDED_OVER_LINE, waitForTrial } from './host/updater/trial'
import { cancelLaunch, launch } from './launch'
import { findInstalledBrowser } from './platform/chromium/find-browser'
import { claimInstance } from './platform/instance'

/**
 * Resolves to true when the script has nothing left to do: a running application has taken the command line, or an
 * installed update runs in this process. Otherwise the browser is started already, while the script checks whether this
 * build is up to date. `version` is that of the script's sources, which may be newer than this build.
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

/** Closes the browser that `handOver` started. Must be called before a newer build is loaded. */
export const cancelStart = cancelLaunch
