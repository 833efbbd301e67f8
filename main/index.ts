// The entry point of the host process.
import { logUncaughtErrors } from './host/lifecycle/uncaught-errors'
import { launch } from './launch'

// Comes before the launch, so that errors during it are covered too.
logUncaughtErrors()
const launched = await launch()
// Another instance is running, so this process has nothing to do.
if (!launched) process.exit()

const [{ Host }, { requestGroups, perWindowGroups }] = await Promise.all([
  import('./host/lifecycle/host'),
  import('./request-groups'),
])
const { instance, platform, setHandler } = launched
const host = new Host(instance, platform, requestGroups, perWindowGroups)
// Requests that arrived since the browser started are answered from here on.
setHandler(host)
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.quit())
