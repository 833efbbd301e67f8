// The first part of a start. The browser takes longest to start, so it starts first; all else, the greater part of our own
// code included, loads while it comes up.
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

/** Answers the pages of the windows. */
interface PageHandler {
  answer: PlatformOptions['onRequest']
  onMessage: PlatformOptions['onMessage']
}

export interface Launch {
  instance: Instance
  platform: Platform
  /** Until it is called, what pages ask waits. */
  setHandler(handler: PageHandler): void
}

let launched: Promise<Launch | undefined> | undefined

/** Undefined when another instance runs already. Calling it again starts nothing anew. */
export function launch(): Promise<Launch | undefined> {
  launched ??= start()
  return launched
}

/** Makes room for another copy of the application in the same process. */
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
