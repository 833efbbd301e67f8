// The application's host process. The browser takes longest to start, so it starts first; all else, the greater part of
// our own code included, loads while it comes up.
import './short-pauses'
import { readFileSync } from 'node:fs'
import { release } from 'node:os'
import { join } from 'node:path'
import { canUseGpu, setProcessEnvironment } from './host/lifecycle/environment'
import { logUncaughtErrors } from './host/lifecycle/uncaught-errors'
import {
  applicationFolder,
  developmentServer,
  resolveResourcePath,
  resolveUserDataPath,
  userDataFolder,
} from './host/paths'
import { loadSettings, readSetting } from './host/settings/settings'
import { finishPendingMoves } from './host/store/pending-moves'
import { claimInstance, startPlatform } from './platform'

const instance = await claimInstance(userDataFolder(), process.argv)
if (!instance) process.exit()

logUncaughtErrors()
setProcessEnvironment()
finishPendingMoves()
loadSettings()

const platform = startPlatform({
  profileFolder: resolveUserDataPath('browser'),
  pagesFolder: resolveResourcePath('../window', 'dist/window'),
  pageScript: readFileSync(join(applicationFolder, 'page-script.js'), 'utf8'),
  developmentServer,
  themeSource: readSetting('themeSource'),
  useGpu: canUseGpu(process.platform, release()),
  onRequest: (name, args, from) => host.answer(name, args, from),
  onMessage: (name, payload, from) => host.hear(name, payload, from),
})

const [{ Host }, { requestGroups, perWindowGroups }] = await Promise.all([
  import('./host/lifecycle/host'),
  import('./request-groups'),
])
const host = new Host(instance, platform, requestGroups, perWindowGroups)
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.quit())
