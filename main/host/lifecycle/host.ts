// Starts the application, and ends it when the user quits, the browser crashes or something requests a relaunch.

import { spawn } from 'node:child_process'
import { resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { PushMessage } from '../../../bridge/records'
import type { AppWindow, Instance, Platform } from '../../platform'
import { appLogger } from '../diagnostics/logger'
import { systemContext } from '../diagnostics/system-context'
import { stopTelemetry } from '../diagnostics/telemetry'
import { applicationIcon, hasOwnUserData } from '../paths'
import { notify, push } from '../push'
import { type RequestGroup, RequestTable } from '../requests'
import { onSettingsChange, readSetting } from '../settings/settings'
import { pendingWrites } from '../store/json-file'
import { hostText } from '../texts'
import { handleTranslateWindowMessage } from '../translate-window'
import { getChildWindow } from './child-window'
import { DeepLinks, findLink } from './deep-link'
import { exitProcess } from './exit'
import { initAppFolders } from './folders'
import { openMainWindow } from './main-window'
import { READY_LINE } from './ready-line'
import { onRelaunchRequest, runShutdownWork } from './shutdown'
import { Tray } from './tray'

const LAST_REQUESTS_MS = 2000 // The closing window saves its data in a fraction of this time.
const LAST_EVENTS_MS = 2000
/** A save can wait some seconds for the lock that a computer has left behind in a shared folder. */
const LAST_SAVES_MS = 20_000
/** A browser that crashes sooner than this isn't started again, because it would most likely crash again. */
const HEALTHY_AFTER_MS = 60_000

const script = resolve(process.argv[1] ?? '')

export class Host {
  readonly #requests = new RequestTable()
  readonly #requestsOfWindow = new WeakMap<AppWindow, RequestTable>()
  readonly #links = new DeepLinks()
  readonly #tray: Tray
  /** Resolves when the main window is open and all request handlers are registered. */
  readonly #mainWindow: Promise<AppWindow>
  #hasBeenReady = false
  #isEnding = false
  /** The command line of a start that came while this application was ending, or of the user's "Restart". */
  #nextStart: string[] | undefined

  constructor(
    private readonly instance: Instance,
    private readonly platform: Platform,
    requestGroups: readonly RequestGroup[],
    /** Registered separately for each other window that sends a request. */
    private readonly perWindowGroups: readonly RequestGroup[] = [],
  ) {
    this.#tray = new Tray(platform, {
      showWindow: () => this.#showWindow(),
      relaunch: () => this.#quitUnlessBusy([]),
      quit: () => this.#quitUnlessBusy(),
    })
    appLogger.info('app.Ready')
    this.#links.open(findLink(process.argv))
    this.#mainWindow = this.#start(requestGroups)
    this.#mainWindow.catch((error) => this.#fail('couldNotStart', error))
    this.#listen()
  }

  /** A request that arrives before all handlers are registered waits for them. */
  async answer(name: string, args: unknown[], from?: AppWindow): Promise<unknown> {
    const mainWindow = await this.#mainWindow
    const own = from && from !== mainWindow ? this.#ownRequests(from) : undefined
    return (own?.has(name) ? own : this.#requests).answer(name, args)
  }

  async onMessage(name: string, payload: unknown, from: AppWindow) {
    const window = await this.#mainWindow
    if (name === 'window-ready' && from === window) this.#windowReady()
    handleTranslateWindowMessage(name, payload, from)
    if (name === 'hyperframes:open-plugin-panel') {
      notify(window, 'from-translate-window', { type: 'show-setting', data: { tab: 'aiPlugin' } })
    }
    if (name === 'message-from-child' && from === getChildWindow()) {
      const { type, data } = payload as PushMessage
      push(window, 'renderer-message', { type, data })
    }
  }

  async quit(exitCode = 0) {
    if (this.#isEnding) return
    await this.#end()
    if (this.#nextStart) this.#startAnew({ link: findLink(this.#nextStart) })
    await exitProcess(exitCode)
  }

  async relaunch(launcher: string[] = []) {
    if (this.#isEnding) return
    await this.#end()
    this.#startAnew({ launcher })
    await exitProcess()
  }

  async #start(requestGroups: readonly RequestGroup[]): Promise<AppWindow> {
    const { platform } = this
    await initAppFolders()
    const window = await openMainWindow(platform, this.#links.takePending())
    for (const group of requestGroups) this.#requests.add(group({ platform, window }))
    window.on('loaded', () => this.#links.pageLoaded((place) => push(window, 'deeplink-navigation', place)))
    // On other systems a child window can stay open without the main window.
    if (process.platform === 'darwin') window.on('closed', () => this.quit())
    this.#tray.applySettings(readSetting())
    onSettingsChange((settings) => this.#tray.applySettings(settings))
    return window
  }

  #ownRequests(window: AppWindow): RequestTable {
    const known = this.#requestsOfWindow.get(window)
    if (known) return known
    const table = new RequestTable()
    for (const group of this.perWindowGroups) table.add(group({ platform: this.platform, window }))
    this.#requestsOfWindow.set(window, table)
    return table
  }

  /** Does the part of the start that can wait until the user can work. */
  #windowReady() {
    console.log(READY_LINE)
    if (this.#hasBeenReady) return
    this.#hasBeenReady = true
    appLogger.deleteMonthOldLogs()
    if (hasOwnUserData) return // A test run must not take over the links of the installed application.
    this.platform
      .registerScheme('sivu', [process.execPath, script], applicationIcon)
      .catch((error) => appLogger.warn('sivu:// links do not lead here:', error))
  }

  #listen() {
    const { platform, instance } = this
    instance.onSecondStart((argv) => {
      if (this.#isEnding) this.#nextStart = argv
      else this.#showWindow().finally(() => this.#links.open(findLink(argv)))
    })
    platform.windows.onAllClosed(() => this.quit())
    onRelaunchRequest((launcher) => this.relaunch(launcher))
    platform.onGone((exit) => this.#onBrowserGone(exit))
  }

  /** Quits if the window closes, since the browser first asks the user about running jobs and unsaved changes. */
  async #quitUnlessBusy(nextStart?: string[]) {
    const window = await this.#mainWindow
    this.#nextStart = nextStart
    if (await window.requestClose()) await this.quit()
    else this.#nextStart = undefined
  }

  async #showWindow() {
    const window = await this.#mainWindow
    await window.focus()
  }

  /**
   * Quits when the user has closed the browser itself, and starts the application again when the browser has crashed.
   */
  #onBrowserGone(exit: { code: number | null; signal: NodeJS.Signals | null }) {
    if (exit.code === 0) return this.quit()
    appLogger.error('Child process gone:', { details: exit, context: systemContext() })
    if (process.uptime() * 1000 > HEALTHY_AFTER_MS) return this.relaunch()
    const error = new Error(`The browser that draws the window ended with ${exit.signal ?? exit.code}`)
    return this.#fail('lostWindow', error)
  }

  /** Ends the process, because without a window it would only prevent later starts from opening one. */
  async #fail(reason: 'couldNotStart' | 'lostWindow', error: Error) {
    if (this.#isEnding) return
    appLogger.error(`Sivu ends (${reason}):`, { error, context: systemContext() })
    const { dialogs } = this.platform
    await dialogs
      .message({ kind: 'error', title: 'Sivu', message: hostText(reason), detail: error.message })
      .catch((failure) => appLogger.warn('The user could not be told:', failure))
    await this.quit(1)
  }

  async #end() {
    this.#isEnding = true
    this.#tray.dispose()
    await this.platform.close().catch((error) => appLogger.error('Error during app quit:', error))
    await this.#finishRequests()
    await Promise.all([runShutdownWork(), stopTelemetry(LAST_EVENTS_MS)])
    await this.#finishSaves()
  }

  async #finishRequests() {
    await Promise.race([this.#requests.allAnswered(), wait(LAST_REQUESTS_MS)])
  }

  /** Asks the user whether to go on waiting when another computer or a slow drive keeps a file from being written. */
  async #finishSaves() {
    const saving = this.#saveAll().then(() => 'saved')
    while ((await Promise.race([saving, wait(LAST_SAVES_MS)])) !== 'saved') {
      appLogger.warn('The last changes are not saved yet')
      if (await this.#mayLoseChanges()) return
    }
  }

  async #mayLoseChanges(): Promise<boolean> {
    const buttons = [hostText('keepWaiting'), hostText('quit')]
    try {
      const { dialogs } = this.platform
      const message = hostText('stillSaving')
      return (await dialogs.message({ kind: 'warning', title: 'Sivu', message, buttons })) === 1
    } catch (error) {
      appLogger.warn('The user could not be asked:', error)
      return true // Without a window, an application that never ends would only prevent later starts.
    }
  }

  /** A request that has waited for one write may go on to the next. */
  async #saveAll() {
    for (let writes = pendingWrites(); writes; writes = pendingWrites()) {
      await writes
      await this.#finishRequests()
    }
  }

  #startAnew({ launcher = [], link }: { launcher?: string[]; link?: string }) {
    this.instance.release()
    const args = [...launcher, ...process.execArgv, script, ...(link ? [link] : [])]
    spawn(process.execPath, args, { detached: true, stdio: 'inherit' }).unref()
  }
}
