import { type ChildProcessByStdio, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'

const HOSTS = 5
const KILLS = 10
/** The next lists are stored within about this time. */
const ONE_WRITE_MS = 60

const root = mkdtempSync(join(tmpdir(), 'sivu-killed-'))
afterAll(() => rmSync(root, { recursive: true }))

beforeAll(() =>
  build({
    configFile: false,
    logLevel: 'error',
    ssr: { noExternal: true },
    build: {
      ssr: join(import.meta.dirname, '../testing/endless-writer.ts'),
      outDir: join(root, 'program'),
      minify: false,
    },
  }),
)

test(`after each of ${HOSTS * KILLS} kills every list is whole and as new as the last answer said`, async () => {
  await Promise.all(Array.from({ length: HOSTS }, (_, host) => killAgainAndAgain(join(root, `host-${host}`))))
})

async function killAgainAndAgain(userData: string) {
  const library = join(userData, 'Sivu.library')
  const workspaces = join(userData, 'SivuData/workspace/workspace.json')
  mkdirSync(library, { recursive: true })
  mkdirSync(join(userData, 'SivuData/workspace'), { recursive: true })
  const workspace = { workspaceId: 'a', name: 'A', path: library, isCurrent: true, describe: '0' }
  writeFileSync(workspaces, JSON.stringify([workspace]))
  for (let kill = 0; kill < KILLS; kill++) {
    const answered = await runAndKill(userData)
    for (const list of ['file.json', 'noteData.json']) {
      const records: { version: number }[] = JSON.parse(readFileSync(join(library, list), 'utf8'))
      expect(new Set(records.map(({ version }) => version)).size).toBe(1)
      expect(records[0]?.version).toBeGreaterThanOrEqual(answered)
    }
    const [stored] = JSON.parse(readFileSync(workspaces, 'utf8'))
    expect(Number(stored.describe)).toBeGreaterThanOrEqual(answered)
  }
}

/** Returns the newest version that the host said it had stored. */
async function runAndKill(userData: string): Promise<number> {
  const host: ChildProcessByStdio<null, Readable, null> = spawn(
    process.execPath,
    [join(root, 'program/endless-writer.js')],
    { env: { ...process.env, SIVU_USER_DATA: userData }, stdio: ['ignore', 'pipe', 'inherit'] },
  )
  let output = ''
  host.stdout.setEncoding('utf8').on('data', (text: string) => {
    output += text
  })
  await once(host.stdout, 'data')
  await wait(Math.random() * ONE_WRITE_MS)
  host.kill('SIGKILL')
  await once(host, 'close')
  return Number(output.trim().split('\n').at(-1))
}
