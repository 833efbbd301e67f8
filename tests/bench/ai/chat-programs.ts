// The programs that are compared: ours with a service that answers, and a browser with an empty page.
import type { ChildProcess } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { Browser } from '../../../main/platform/chromium/browser'
import { NORMAL_MODE, RunningApp, type StartOptions } from '../../running-app'
import { startChatService } from '../../stand-ins/start-chat-service'
import { debuggingPort, PlainPage } from '../reference/plain-page'
import { putChatTools } from './chat-steps'

export interface ChatPrograms {
  ours: PlainPage
  empty: PlainPage
  service: Awaited<ReturnType<typeof startChatService>>
  /**
   * The application's own process, below which the processes of the agent are found.
   */
  host: ChildProcess
  userData: string
}

/** Runs both programs, and ends them afterwards. `prepare` gets the folder of the user data before ours starts. */
export async function withChatPrograms<T>(
  folder: string,
  prepare: (userData: string) => unknown,
  work: (programs: ChatPrograms) => Promise<T>,
  options: StartOptions = NORMAL_MODE,
): Promise<T> {
  // A new folder for each call, so nothing remains from an earlier measurement.
  const userData = mkdtempSync(join(folder, 'asking-'))
  await prepare(userData)
  const service = await startChatService()
  // Only created here and opened inside the `try`, so a start that fails still ends the service,
  // the application and the browser.
  const app = new RunningApp('dist', userData, options)
  const { browser, page: empty } = await openEmptyPage(folder)
  try {
    await app.open()
    const ours = await PlainPage.takeOver(app)
    // The other steps use `bench`, so it has to be in both pages before any work begins. The empty
    // page needs it for being watched.
    await Promise.all([ours, empty].map((page) => page.evaluate(putChatTools)))
    return await work({ ours, empty, service, host: app.host, userData })
  } finally {
    service.stop()
    await Promise.all([app.stop(), browser.close()])
  }
}

/**
 * The focused text area gives the key presses of the comparison a place to go.
 */
const EMPTY_PAGE = 'data:text/html,<title>Empty</title><textarea autofocus></textarea>'

async function openEmptyPage(folder: string) {
  const profileFolder = mkdtempSync(join(folder, 'empty-'))
  // Port 0 lets the browser choose a free one, which is then learned from its profile folder.
  const args = ['--remote-debugging-port=0', '--window-size=1516,950', EMPTY_PAGE]
  const browser = new Browser({ profileFolder, isHeadless: true, args })
  const port = await debuggingPort(profileFolder)
  return { browser, page: await PlainPage.connect(port, (address) => address.startsWith('data:')) }
}
