import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { desktopEntry, registerScheme, windowsCommand } from './scheme'

describe.runIf(process.platform === 'linux')('links on Linux', () => {
  let home: string

  beforeEach(() => {
    home = mkdtempSync(join(tmpdir(), 'sivu-home-'))
    vi.stubEnv('HOME', home)
    vi.stubEnv('XDG_DATA_HOME', undefined)
    vi.stubEnv('XDG_CONFIG_HOME', undefined)
    mkdirSync(join(home, '.config'))
  })

  afterEach(() => {
    vi.unstubAllEnvs()
    rmSync(home, { recursive: true })
  })

  const entryFile = () => join(home, '.local/share/applications/sivu.desktop')
  const defaultsFile = () => join(home, '.config/mimeapps.list')

  it('lead to the command, written once and again only after a change', async () => {
    expect(await registerScheme('sivu', ['/usr/bin/node', '/opt/sivu/main.mjs'], '/opt/sivu.png')).toBe(true)
    expect(readFileSync(entryFile(), 'utf8')).toContain(
      'Exec=/usr/bin/node /opt/sivu/main.mjs %u\nIcon=/opt/sivu.png\n',
    )
    expect(readFileSync(defaultsFile(), 'utf8')).toContain('x-scheme-handler/sivu=sivu.desktop')

    const times = () => [entryFile(), defaultsFile()].map((file) => statSync(file).mtimeMs)
    const before = times()
    await registerScheme('sivu', ['/usr/bin/node', '/opt/sivu/main.mjs'], '/opt/sivu.png')
    expect(times()).toEqual(before)

    await registerScheme('sivu', ['/opt/new/sivu'])
    expect(readFileSync(entryFile(), 'utf8')).toContain('Exec=/opt/new/sivu %u\nIcon=sivu\n')
  })

  it('come back from another program', async () => {
    await registerScheme('sivu', ['/opt/sivu'])
    const other = readFileSync(entryFile(), 'utf8').replace('/opt/sivu', '/opt/other')
    writeFileSync(join(dirname(entryFile()), 'other.desktop'), other)
    writeFileSync(defaultsFile(), '[Default Applications]\nx-scheme-handler/sivu=other.desktop\n')
    await registerScheme('sivu', ['/opt/sivu'])
    expect(readFileSync(defaultsFile(), 'utf8')).toContain('x-scheme-handler/sivu=sivu.desktop')
  })
})

it.each([
  ['/opt/my app/main.mjs', '"/opt/my app/main.mjs"'],
  ['/opt/100%', '/opt/100%%'],
  ['/opt/$a"b\\c', '"/opt/\\\\$a\\\\"b\\\\\\\\c"'],
])('desktop entries write %s as %s', (argument, expected) => {
  expect(desktopEntry('sivu', [argument], 'sivu')).toContain(`Exec=${expected} %u\n`)
})

it('the command of Windows quotes the link', () => {
  expect(windowsCommand(['C:\\Program Files\\node.exe', 'D:\\sivu\\main.mjs'])).toBe(
    '"C:\\Program Files\\node.exe" "D:\\sivu\\main.mjs" "%1"',
  )
})
