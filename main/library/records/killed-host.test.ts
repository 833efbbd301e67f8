/*
 * Kills running hosts at random moments and compares the lists on disk with what the hosts had
 * printed until then. The writer programs are built once and then run as separate processes, each
 * host with its own folder of user data. Hosts run side by side, but the rounds of one host follow
 * each other, so each round starts from what the last kill left. One test gives every host its own
 * library, and the other two let all hosts work in the same one.
 */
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
/** The host stores its next lists within about this time. */
const ONE_WRITE_MS = 60

const root = mkdtempSync(join(tmpdir(), 'sivu-killed-'))
afterAll(() => rmSync(root, { recursive: true }))

beforeAll(async () => {
  for (const program of ['endless-writer', 'sharing-writer', 'moving-writer']) {
    // Dependencies are bundled too, because the built program runs from a temporary folder where
    // Node wouldn't find the installed packages.
    await build({
      configFile: false,
      logLevel: 'error',
      ssr: { noExternal: true },
      build: {
        ssr: join(import.meta.dirname, `../testing/${program}.ts`),
        outDir: join(root, program),
        minify: false,
      },
    })
  }
})

test(`after each of ${HOSTS * KILLS} kills every list is whole and as new as the last answer said`, async () => {
  await Promise.all(Array.from({ length: HOSTS }, (_, host) => killRepeatedly(join(root, `host-${host}`))))
})

test(`after ${HOSTS * KILLS} kills of hosts that share a library, nothing is lost and nothing deleted returns`, async () => {
  const { library, expected } = await shareLibrary('sharing-writer')
  const records: { fileId: string }[] = JSON.parse(readFileSync(join(library, 'file.json'), 'utf8'))
  const stored = new Set(records.map(({ fileId }) => fileId))
  // The map holds true for an id that must be listed and false for one that must not be, so this
  // finds both lost and returned documents.
  expect([...expected].filter(([id, isAdded]) => stored.has(id) !== isAdded)).toEqual([])
  // An id that is stored twice would make the set smaller than the list.
  expect(stored.size).toBe(records.length)
})

test(`after ${HOSTS * KILLS} kills of hosts that move documents, each is where it was put last`, async () => {
  const { library, expected, missing } = await shareLibrary('moving-writer')
  const idsIn = (name: string, field: string): string[] =>
    JSON.parse(readFileSync(join(library, name), 'utf8')).map(
      (record: Record<string, string>) => record[field],
    )
  const [listed, trashed] = [idsIn('file.json', 'fileId'), idsIn('trash.json', 'id')]
  expect(missing).toEqual([])
  expect([...expected].filter(([id, isListed]) => listed.includes(id) !== isListed)).toEqual([])
  // A document must be in exactly one of the two lists. With the check above, this reports one
  // that is in both as well as one that is in neither.
  expect([...expected].filter(([id, isListed]) => trashed.includes(id) === isListed)).toEqual([])
})

/** Runs and kills hosts that work in one library. Returns which documents they have left in the list of documents. */
async function shareLibrary(program: string) {
  const library = join(root, `${program}.library`)
  mkdirSync(library)
  // Each host gets its own list of workspaces, but all of them name this same path. That is what
  // makes them share the library.
  const workspace = { workspaceId: 'shared', name: 'Shared', path: library, isCurrent: true }
  const expected = new Map<string, boolean>()
  const missing: string[] = []
  const work = async (host: number) => {
    const userData = join(root, `${program}-${host}`)
    mkdirSync(join(userData, 'SivuData/workspace'), { recursive: true })
    writeFileSync(join(userData, 'SivuData/workspace/workspace.json'), JSON.stringify([workspace]))
    for (let kill = 0; kill < KILLS; kill++) {
      // The lines must be taken in order: "?x" forgets what was known about x, and a later "+x" or
      // "-x" settles it again. If the kill comes right after "?x", x stays out of the map and
      // isn't checked.
      for (const line of await runAndKill(program, userData)) {
        // A change that had only begun may or may not be stored.
        if (line.startsWith('?')) expected.delete(line.slice(1))
        else if (line.startsWith('!')) missing.push(line.slice(1))
        else expected.set(line.slice(1), line.startsWith('+'))
      }
    }
  }
  await Promise.all(Array.from({ length: HOSTS }, (_, host) => work(host)))
  return { library, expected, missing }
}

async function killRepeatedly(userData: string) {
  const library = join(userData, 'Sivu.library')
  const workspaces = join(userData, 'SivuData/workspace/workspace.json')
  mkdirSync(library, { recursive: true })
  mkdirSync(join(userData, 'SivuData/workspace'), { recursive: true })
  const workspace = { workspaceId: 'a', name: 'A', path: library, isCurrent: true, describe: '0' }
  writeFileSync(workspaces, JSON.stringify([workspace]))
  for (let kill = 0; kill < KILLS; kill++) {
    const answered = Number((await runAndKill('endless-writer', userData)).at(-1))
    for (const list of ['file.json', 'noteData.json']) {
      const records: { version: number }[] = JSON.parse(readFileSync(join(library, list), 'utf8'))
      // All records of a list carry the version of the write that stored them, so two versions in
      // one list would mean a half-finished write. An empty list fails here too.
      expect(new Set(records.map(({ version }) => version)).size).toBe(1)
      // The stored version may be ahead, because the kill can fall between storing a change and
      // printing it. After the answer 7, a stored 8 is fine, but a 6 means that a confirmed write
      // was lost.
      expect(records[0]?.version).toBeGreaterThanOrEqual(answered)
    }
    const [stored] = JSON.parse(readFileSync(workspaces, 'utf8'))
    expect(Number(stored.describe)).toBeGreaterThanOrEqual(answered)
  }
}

/** Kills the host soon after its first stored change. Returns the lines that it has printed. */
async function runAndKill(program: string, userData: string): Promise<string[]> {
  const host: ChildProcessByStdio<null, Readable, null> = spawn(
    process.execPath,
    [join(root, program, `${program}.js`)],
    { env: { ...process.env, SIVU_USER_DATA: userData }, stdio: ['ignore', 'pipe', 'inherit'] },
  )
  let output = ''
  host.stdout.setEncoding('utf8').on('data', (text: string) => {
    output += text
  })
  // A line with "?" only announces a change, which takes longer than the wait below when the machine is busy.
  while (!/^[^?]/m.test(output)) await once(host.stdout, 'data')
  // The random wait of up to 60 ms spreads the kills over different moments of a write.
  await wait(Math.random() * ONE_WRITE_MS)
  // This signal can't be caught, so the host has no chance to finish a write or tidy up.
  host.kill('SIGKILL')
  // Unlike 'exit', 'close' comes only after the output has ended, so no line printed before the
  // kill is missed.
  await once(host, 'close')
  return output.trim().split('\n')
}
