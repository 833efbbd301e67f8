/*
 * Runs complete hosts against a fake platform and a temporary user folder, from the first start
 * through requests, links, tray and theme to the various ways of ending. A test builds a host with
 * start, waits for its main window with startedWindow, and then plays the part of the user or the
 * system by emitting events or calling startAgain. Process spawning and exit are mocked for all
 * tests, so restarts and exit codes are read from the recorded calls.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import * as timers from 'node:timers/promises'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { getAppPaths, lastGoodWorkspaceListPath, settingsPath, workspaceListPath } from '../paths'
import type { RequestGroup } from '../requests'
import { settingRequests } from '../settings/setting-requests'
import { loadSettings } from '../settings/settings'
import { replaceFile } from '../store/json-file'
import { FakePlatform } from '../testing/fake-platform'
import { hostText } from '../texts'
import { getChildWindow, windowRequests } from './child-window'
import { takeWorkspaceListRepair } from './folders'
import { Host } from './host'

vi.mock('node:child_process', async (original) => ({
  ...(await original<object>()),
  spawn: vi.fn(() => ({ unref: () => {} })),
}))
// Timers stay real by default, but being a mock lets a single test shorten the waits of the host.
vi.mock('node:timers/promises', async (original) => {
  const real = await original<typeof timers>()
  return { ...real, setTimeout: vi.fn(real.setTimeout) }
})
/**
 * The mocked exit returns, so the test process survives and the code passed to it can be checked.
 */
const exit = vi.spyOn(process, 'exit').mockImplementation(() => undefined as never)

let folder: string
let platform: FakePlatform
let startAgain: (argv: string[]) => void
const instance = {
  // Keeps the listener of the host that was built last, so calling startAgain acts as a second
  // start of the program.
  onSecondStart: (listener: typeof startAgain) => {
    startAgain = listener
  },
  release: () => {},
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'sivu-host-'))
  vi.stubEnv('SIVU_USER_DATA', folder)
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  // Forgets the calls of earlier tests, since several tests count calls of spawn or look at the
  // first call of exit.
  vi.clearAllMocks()
  platform = new FakePlatform()
  loadSettings()
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

/**
 * The Host constructor looks for a link in process.argv before it returns, so the arguments need
 * to be replaced only while it runs.
 */
function start({ args = [], groups = [] }: { args?: string[]; groups?: RequestGroup[] } = {}) {
  const { argv } = process
  process.argv = ['node', 'index.js', ...args]
  const host = new Host(instance, platform, [windowRequests, settingRequests, ...groups])
  process.argv = argv
  return host
}

async function startedWindow() {
  await vi.waitFor(() => expect(platform.opened).toHaveLength(1))
  await Promise.resolve() // Lets the host continue after the window has opened.
  return platform.opened[0] as (typeof platform.opened)[number]
}

const linksIn = (window: { pushes: [string, unknown][] }) =>
  window.pushes.filter(([stream]) => stream === 'deeplink-navigation').map(([, link]) => link)

test('the first start creates all folders and one workspace before the window opens', async () => {
  const { open } = platform.windows
  // The check sits inside open because it has to see the folders at the moment the window opens,
  // not at some later time.
  platform.windows.open = (options) => {
    const { basePath: _, ...folders } = getAppPaths()
    expect(Object.entries(folders).filter(([, { exist }]) => !exist)).toEqual([])
    return open(options)
  }
  start()
  await startedWindow()
  expect(JSON.parse(readFileSync(workspaceListPath(), 'utf8'))).toEqual([
    expect.objectContaining({ name: 'SIVU AI', path: join(folder, 'Sivu.library'), isCurrent: true }),
  ])
})

// The rows cover valid JSON that is no list, JSON that is cut off, a list without usable records,
// and an empty file. In the last row the good copy is missing too, so the default workspace is
// expected.
test.each([
  ['null', true],
  ['{"a":1}', true],
  ['[{"workspaceId":"a","pa', true],
  ['[null, 1]', true],
  ['', false],
])('a list of workspaces that holds %j gives way to the last good one: %s', async (damaged, hasLastGood) => {
  const list = [{ workspaceId: 'a', name: 'A', path: join(folder, 'A.library'), isCurrent: true }]
  mkdirSync(dirname(workspaceListPath()), { recursive: true })
  // The leading byte order mark must not make the list count as damaged. This first start also
  // stores the list as the last good copy, which the second start falls back on.
  writeFileSync(workspaceListPath(), `\uFEFF${JSON.stringify(list)}`)
  start()
  await startedWindow()
  expect(takeWorkspaceListRepair()).toBeUndefined()
  if (!hasLastGood) rmSync(lastGoodWorkspaceListPath())
  writeFileSync(workspaceListPath(), damaged)
  // Emptied so that startedWindow waits for the window of the second start instead of returning
  // the first one.
  platform.opened.length = 0
  start()
  await startedWindow()
  const names = JSON.parse(readFileSync(workspaceListPath(), 'utf8')).map(
    ({ name }: { name: string }) => name,
  )
  expect(names).toEqual([hasLastGood ? 'A' : 'SIVU AI'])
  const repair = takeWorkspaceListRepair()
  expect(repair?.hasLastGood).toBe(hasLastGood)
  expect(readFileSync(String(repair?.copy), 'utf8')).toBe(damaged)
})

test('no empty folder is made in the place of a library on a drive that is not mounted', async () => {
  const path = join(folder, 'Away.library')
  mkdirSync(dirname(workspaceListPath()), { recursive: true })
  writeFileSync(workspaceListPath(), JSON.stringify([{ workspaceId: 'away', path, isCurrent: true }]))
  start()
  await startedWindow()
  expect(existsSync(path)).toBe(false)
})

test('a request that comes before everything is in place waits for its handler', async () => {
  const host = start()
  expect(await host.answer('setting.getSetting', ['themeSource'])).toBe('system')
  // The unknown name is refused only after the main window is open and the handlers are
  // registered.
  await expect(host.answer('file.getData', [])).rejects.toThrow('No handler answers "file.getData"')
})

test('links of the first start and of later ones lead the window there', async () => {
  start({ args: ['sivu://#/first'] })
  const window = await startedWindow()
  // The first link is taken out of DeepLinks before the window opens and travels in the page
  // address. That is why only "/second" is pushed after the page has loaded.
  const address = new URL(window.options.page, 'http://localhost')
  expect(JSON.parse(address.searchParams.get('link') ?? '')).toEqual({ route: '/first', params: {} })
  window.emit('loaded', undefined)
  startAgain(['node', 'index.js', 'sivu://#/second'])
  await vi.waitFor(() => expect(linksIn(window)).toEqual([{ route: '/second', params: {} }]))
  expect(window.focused).toBe(1)
})

test('the main window gets the messages that the child window sends, and no others', async () => {
  const host = start()
  const main = await startedWindow()
  await host.answer('app.openWin', [])
  const child = platform.opened[1]
  if (!child) throw new Error('No child window')
  // The sender decides, not the content: this message comes from the main window itself and is
  // dropped.
  await host.onMessage('message-from-child', { type: 'forged', data: 1 }, main)
  await host.onMessage('message-from-child', { type: 'done', data: 2 }, child)
  expect(main.pushes).toEqual([['renderer-message', { type: 'done', data: 2 }]])
  await child.close()
  expect(getChildWindow()).toBeUndefined()
})

test('https addresses open in the system, others not at all', async () => {
  start()
  const window = await startedWindow()
  for (const url of ['http://a.test/', 'file:///etc/passwd', 'https://b.test/'])
    window.emit('outsideAddress', url)
  expect(platform.openedOutside).toEqual(['https://b.test/'])
})

test('the tray icon is there unless the setting says no', async () => {
  const host = start()
  await host.answer('setting.changeTray', [{ enabled: true }])
  // Any settings change applies the tray settings again, which must not add a second icon.
  await host.answer('setting.changeSetting', ['language', 'en'])
  expect(platform.trayIcons).toHaveLength(1)
  await host.answer('setting.changeTray', [{ enabled: false }])
  expect(platform.trayIcons).toHaveLength(0)

  loadSettings()
  platform = new FakePlatform()
  // The answer comes only after the start has applied the tray settings, so the count is final by
  // then.
  await start().answer('setting.getSetting', [])
  expect(platform.trayIcons).toHaveLength(0)
})

test('"Quit" and "Restart" in the tray close the window, in which the user can decide to stay', async () => {
  start()
  const window = await startedWindow()
  await vi.waitFor(() => expect(platform.trayIcons).toHaveLength(1))
  const menu = platform.trayIcons[0]?.menu ?? []
  const choose = async (text: 'restart' | 'quit') => {
    menu.find((item) => item?.label === hostText(text))?.onClick()
    // Lets the host deal with the answer to the close request before the next menu item is chosen.
    await new Promise(setImmediate)
  }
  window.staysOpen = true
  await choose('restart')
  await choose('quit')
  expect(platform.isClosed).toBe(false)
  window.staysOpen = false
  // The refused restart has cleared its planned start, so only this one leads to a spawn.
  await choose('restart')
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0))
  expect(spawn).toHaveBeenCalledOnce()
})

test('the theme goes to the desktop and into the record', async () => {
  const host = start()
  expect(await host.answer('setting.changeTheme', ['dark'])).toBe(true)
  const stored = () => JSON.parse(readFileSync(settingsPath(), 'utf8'))
  expect(stored()).toMatchObject({ themeSource: 'dark', shouldUseDarkColors: true })
  expect(await host.answer('setting.changeTheme', [])).toBe(false)
  expect(stored()).toMatchObject({ themeSource: 'light', shouldUseDarkColors: false })
})

test('without its folders the application shows an error and ends', async () => {
  // A plain file in the place of a folder makes the creation of folders fail, which happens before
  // any window opens.
  writeFileSync(join(folder, 'SivuData'), 'no folder')
  start()
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(1))
  expect(platform.messages).toEqual([expect.objectContaining({ kind: 'error' })])
  expect(platform.opened).toEqual([])
})

test('closing the last window ends the application after the running requests', async () => {
  let finish = () => {}
  const saving = new Promise<void>((done) => {
    finish = done
  })
  const host = start({ groups: [() => ({ 'file.updateData': () => saving })] })
  await startedWindow()
  // Not awaited, because it can't be answered until finish is called.
  host.answer('file.updateData', [[]])
  await new Promise(setImmediate)
  platform.closeAllWindows()
  await new Promise(setImmediate)
  expect(platform.isClosed).toBe(true)
  expect(exit).not.toHaveBeenCalled()
  finish()
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0))
  expect(spawn).not.toHaveBeenCalled()
})

test('the user is asked before the application ends without a save that hangs', async () => {
  const { setTimeout: wait } = await vi.importActual<typeof timers>('node:timers/promises')
  // Divides each wait by 1000, so the 20 seconds before the host asks about unsaved changes pass
  // in 20 ms.
  vi.mocked(timers.setTimeout).mockImplementation((ms = 0, value) => wait(ms / 1000, value))
  onTestFinished(() => void vi.mocked(timers.setTimeout).mockReset())
  const path = join(folder, 'list.json')
  let finish = (_content: string) => {}
  const content = new Promise<string>((done) => {
    finish = done
  })
  start()
  await startedWindow()
  // The content never arrives until finish is called, so this write stays pending and the host
  // keeps asking.
  const saving = replaceFile(path, () => content)
  platform.closeAllWindows()
  await vi.waitFor(() => expect(platform.messages.length).toBeGreaterThan(1)) // The user goes on waiting.
  expect(exit).not.toHaveBeenCalled()
  // Index 1 is the "Quit" button, which gives up the pending save.
  platform.dialogs.message = async () => 1
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0))
  // Completes the write before the temporary folder is deleted.
  finish('[]')
  await saving
})

test('a start that comes while the application ends opens it anew', async () => {
  start()
  await startedWindow()
  platform.closeAllWindows()
  // Closing the windows has already marked the host as ending, so this command line is kept for
  // the new process instead of focusing a window.
  startAgain(['node', 'index.js', 'sivu://#/late'])
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0))
  expect(vi.mocked(spawn).mock.calls[0]?.[1]).toContain('sivu://#/late')
})

// The limit is 60 seconds of uptime: a crash after 3600 restarts the program and passes no exit
// code, while one after 5 shows an error and exits with 1. Code 0 counts as a normal quit,
// whatever the uptime.
test.each([
  ['closed by the user', { code: 0, signal: null }, 5, { starts: 0, exitCode: 0 }],
  ['crashed after a while', { code: null, signal: 'SIGSEGV' }, 3600, { starts: 1, exitCode: undefined }],
  ['crashed at once', { code: 1, signal: null }, 5, { starts: 0, exitCode: 1 }],
] as const)('when the browser is %s', async (_, end, uptimeSeconds, { starts, exitCode }) => {
  vi.spyOn(process, 'uptime').mockReturnValue(uptimeSeconds)
  start()
  await startedWindow()
  platform.loseBrowser(end)
  await vi.waitFor(() => expect(exit).toHaveBeenCalled())
  expect(exit.mock.calls[0]?.[0]).toBe(exitCode)
  expect(spawn).toHaveBeenCalledTimes(starts)
  expect(platform.messages).toHaveLength(exitCode === 1 ? 1 : 0)
})
