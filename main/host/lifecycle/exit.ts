// Ends the process. `process.exit` alone waits for running file operations, which never end on a network drive that
// doesn't answer. On Windows, the process would then keep later starts from opening a window.
import { setTimeout as wait } from 'node:timers/promises'

const POLL_MS = 50
const LAST_FILES_MS = 2000

export async function exitProcess(code?: number) {
  for (let waited = 0; isUsingFiles() && waited < LAST_FILES_MS; waited += POLL_MS) await wait(POLL_MS)
  // All other listeners have run by then.
  if (isUsingFiles()) process.once('exit', () => process.kill(process.pid, 'SIGKILL'))
  process.exit(code)
}

const isUsingFiles = () => process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'))
