// Starts the browser, which takes longer than anything else at a start. Most of the host's own code is loaded meanwhile,
// so this module imports only what the browser needs.
import './short-pauses'
import { readFileSync } from 'node:fs'
import { release } from 'node:os'
import { join } from 'node:path'
import { canUseGpu, setProcessEnvironment } from './host/lifecycle/environment'
import {
  applicationFolder,
  developmentServer,
  resolveResourcePath,
  resolveUserDataPath,
  userDataFolder,
} from './host/paths'
import { loadSettings, readSetting } from './host/settings/settings'
import { finishPendingMoves } from './host/store/pending-moves'
import { claimInstance, type Instance, type Platform, type PlatformOptions, startPlatform } from './platform'

/** Handles the requests and messages of all windows. */
interface PageHandler {
  answer: PlatformOptions['onRequest']
  onMessage: PlatformOptions['onMessage']
}

export interface Launch {
  instance: Instance
  platform: Platform
  /** Requests and messages that arrive earlier wait for this call. */
  setHandler(handler: PageHandler): void
}

let launched: Promise<Launch | undefined> | undefined

/** Resolves to undefined when another instance is running. Later calls return the first call's result. */
export function launch(): Promise<Launch | undefined> {
  launched ??= start()
  return launched
}

/** Closes the browser and releases the instance, so that another copy of the application can start in this process. */
export async function cancelLaunch() {
  const { platform, instance } = (await launched) ?? {}
  launched = undefined
  await platform?.close()
  instance?.release()
}

async function start(): Promise<Launch | undefined> {
  const instance = await claimInstance(userDataFolder(), process.argv)
  if (!instance) return undefined

  setProcessEnvironment()
  finishPendingMoves()
  loadSettings()

  let setHandler: Launch['setHandler'] = () => {}
  const handler = new Promise<PageHandler>((resolve) => {
    setHandler = resolve
  })
  const platform = await startPlatform({
    profileFolder: resolveUserDataPath('browser'),
    pagesFolder: resolveResourcePath('../window', 'dist/window'),
    pageScript: readFileSync(join(applicationFolder, 'page-script.js'), 'utf8'),
    developmentServer,
    themeSource: readSetting('themeSource'),
    useGpu: canUseGpu(process.platform, release()),
    onRequest: async (name, args, from) => (await handler).answer(name, args, from),
    onMessage: async (name, payload, from) => (await handler).onMessage(name, payload, from),
  })
  return { instance, platform, setHandler }
}
