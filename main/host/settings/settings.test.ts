/*
 * Tests the settings against real files, with a temporary user data folder for each test.
 * `loadSettings` fills the record in memory from the file, so calling it again stands for a
 * restart of the application. The test of sudden kills runs the module in child processes instead,
 * because it has to end them in the middle of a write.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { build } from 'vite'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { redactSecrets } from '../diagnostics/redact'
import { resolveUserDataPath, settingsPath } from '../paths'
import { defaultSettings, loadSettings, presetDarkColors, readSetting, storeSetting } from './settings'

let folder: string
beforeEach(() => {
  // The temporary folder of macOS is reached through a link, so the real path is taken.
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'sivu-settings-')))
  // Works although the modules are already loaded, because the paths are derived from the
  // environment at each call.
  vi.stubEnv('SIVU_USER_DATA', folder)
  mkdirSync(dirname(settingsPath()))
  vi.spyOn(console, 'log').mockReturnValue()
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

const stored = () => JSON.parse(readFileSync(settingsPath(), 'utf8'))

test('the first start has the defaults and what the system prefers, and writes nothing', () => {
  loadSettings()
  presetDarkColors(true)
  // The system's preference is only held in memory, as the empty folder below shows.
  expect(readSetting()).toEqual({ ...defaultSettings, shouldUseDarkColors: true })
  expect(readdirSync(dirname(settingsPath()))).toEqual([])
})

test('the file takes the place of the defaults as a whole', () => {
  writeFileSync(settingsPath(), '{"themeSource":"dark"}')
  loadSettings()
  presetDarkColors(true)
  // Neither the missing defaults nor the system's preference are added to a record that came from
  // a file.
  expect(readSetting()).toEqual({ themeSource: 'dark' })
})

test('WebDAV passwords are enciphered in the file, also one inside an address, and plain ones still read', async () => {
  const profile = { id: 'a', name: 'A', url: 'https://dav.example/x', username: 'ann', isDefault: true }
  writeFileSync(settingsPath(), JSON.stringify({ webdav: [{ ...profile, password: 'plain 密码' }] }))
  loadSettings()
  // The password in this address is `hidden%2F@`: the last @ separates it from the host, and %2F
  // stands for a slash. After the reload it is `hidden/@`, and the address has lost its
  // credentials.
  const inAddress = { ...profile, url: 'https://ann:hidden%2F@@dav.example/x', username: '', password: '' }
  await storeSetting('webdav', [...(readSetting('webdav') ?? []), inAddress])
  expect(readFileSync(settingsPath(), 'utf8')).not.toMatch(/plain|hidden/)
  loadSettings()
  expect(readSetting('webdav')).toEqual(
    ['plain 密码', 'hidden/@'].map((password) => ({ ...profile, password })),
  )
})

test('an unknown theme is dropped, and the rest is kept', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  writeFileSync(settingsPath(), '{"themeSource":"blue","language":"ja"}')
  loadSettings()
  expect(readSetting()).toEqual({ language: 'ja' })
})

test('many changes at once are all stored', async () => {
  loadSettings()
  // The cast only satisfies the type of the parameter; the keys are made up.
  const keys = Array.from({ length: 200 }, (_, index) => `key${index}` as 'authorName')
  // No change waits for the one before it. If two of them started from the same old record, a key
  // would be missing at the end.
  await Promise.all(keys.map((key) => storeSetting(key, 1)))
  expect(stored()).toEqual({ ...defaultSettings, ...Object.fromEntries(keys.map((key) => [key, 1])) })
})

// The first text is cut off and can't be parsed. The other two are valid JSON but no records, so
// parsing alone wouldn't find them damaged.
test.each(['{"proxy":{"password":"hunter2"', '[]', 'null'])(
  'a file that holds %s is kept aside, and its text stays out of the log',
  async (content) => {
    const logged = vi.spyOn(console, 'error').mockReturnValue()
    writeFileSync(settingsPath(), content)
    loadSettings()
    await storeSetting('language', 'en')
    expect(stored()).toEqual({ ...defaultSettings, language: 'en' })
    const aside = readdirSync(dirname(settingsPath())).filter((name) => name.includes('damaged'))
    // Exactly one copy is expected, with the text unchanged, so that the user's settings can still
    // be recovered by hand.
    expect(aside.map((name) => readFileSync(join(dirname(settingsPath()), name), 'utf8'))).toEqual([content])
    expect(JSON.stringify(logged.mock.calls)).not.toContain('hunter2')
  },
)

test('settings of an earlier version are taken over once', () => {
  const legacy = resolveUserDataPath('conf/setting.conf')
  mkdirSync(dirname(legacy))
  writeFileSync(legacy, '{"themeSource":"light"}')
  loadSettings()
  expect(readSetting('themeSource')).toBe('light')
  // There is no await since `loadSettings`, so the new file must be written before it returns. The
  // old folder is gone by then too, which is why this happens only once.
  expect(stored()).toEqual({ themeSource: 'light' })
  expect(existsSync(dirname(legacy))).toBe(false)
})

test('a kill at any moment leaves a readable record, not older than the last answered change', async () => {
  const program = join(folder, 'program.mjs')
  // The program prints a number only after the change with that number is answered. The long
  // filling makes each write take longer, so that a kill is more likely to hit one.
  writeFileSync(
    join(folder, 'program.ts'),
    `import { writeSync } from 'node:fs'
     import { storeSetting } from '${join(import.meta.dirname, 'settings.ts')}'
     const filling = 'x'.repeat(100_000)
     for (let count = 1; ; count++) {
       await storeSetting('changes', { count, filling })
       writeSync(1, count + '\\n')
     }`,
  )
  // Node.js runs the bundled result as a plain module. The output folder also holds the source and
  // the user data, so it must not be emptied.
  await build({
    configFile: false,
    logLevel: 'silent',
    build: {
      ssr: join(folder, 'program.ts'),
      outDir: folder,
      emptyOutDir: false,
      rolldownOptions: { output: { entryFileNames: 'program.mjs' } },
    },
  })

  // Each round has its own user data folder, so the children can run side by side without sharing
  // a file.
  await Promise.all(
    Array.from({ length: 12 }, async (_, round) => {
      const userData = join(folder, `round-${round}`)
      const file = join(userData, 'SivuData/setting.json')
      mkdirSync(dirname(file), { recursive: true })
      const child = spawn(process.execPath, [program], {
        stdio: ['ignore', 'pipe', 'inherit'],
        env: { ...process.env, SIVU_USER_DATA: userData },
      })
      let output = ''
      child.stdout.setEncoding('utf8').on('data', (text) => {
        output += text
      })
      // Waits for the first answered change, because before it there may be no file to read. The
      // random delay then moves the kill to a different moment in each round.
      await once(child.stdout, 'data')
      await new Promise((done) => setTimeout(done, Math.random() * 100))
      child.kill('SIGKILL')
      // Unlike `exit`, `close` comes only when the output has been read to its end, so the last
      // number isn't missed.
      await once(child, 'close')
      const answered = Number(output.trim().split('\n').at(-1))
      // The file may be ahead: if 7 was the last number printed, change 8 may already be stored
      // but not yet reported. A half-written file would fail in `JSON.parse`.
      expect(JSON.parse(readFileSync(file, 'utf8')).changes.count).toBeGreaterThanOrEqual(answered)
    }),
  )
})

test("a proxy's password is never stored or logged in the clear, also when it was found so", async () => {
  // The password is `p@ss:word`. It contains both separators, so it must be taken from the first
  // colon after the user up to the last @.
  const proxy = { type: 'custom', proxy: [{ type: 'http', hostname: 'http://me:p@ss:word@host', port: 1 }] }
  writeFileSync(settingsPath(), JSON.stringify({ proxy }))
  loadSettings()
  // `loadSettings` returns before the enciphered form is in the file, so the test has to poll for
  // it.
  await vi.waitFor(() =>
    expect(stored().proxy.proxy[0].hostname).toMatch(/^http:\/\/me:enciphered:\w+@host$/),
  )

  loadSettings()
  // In memory the address is in the clear again, exactly as it was found.
  expect(readSetting('proxy')).toEqual(proxy)
  await storeSetting('language', 'en')
  expect(JSON.stringify([stored(), redactSecrets(readSetting())])).not.toMatch(/p@ss|word/)
})
