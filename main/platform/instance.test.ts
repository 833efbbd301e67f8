/*
 * Tests claimInstance with real processes, because a second claim within one process just returns
 * the instance it holds. The module is compiled once into a temporary folder, beside a small
 * starter script. The tests run that script on a fresh data folder and learn from its first output
 * whether it won. Started processes are collected in a shared list, so that those still running
 * can be killed after each test.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { transformWithOxc } from 'vite'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { claimInstance, pipeName } from './instance'

// A process that prints whether it is the first instance, and the command lines of later starts. It ends with its
// input.
const STARTER = `
import { claimInstance } from './instance.mjs'
const [folder, ...argv] = process.argv.slice(2)
const instance = await claimInstance(folder, argv)
console.log(instance ? 'first' : 'second')
instance?.onSecondStart((line) => console.log(line.join(' ')))
if (instance) process.stdin.resume().on('end', () => process.exit())
`

let programs: string
let folder: string
let started: ChildProcess[]

beforeAll(async () => {
  programs = mkdtempSync(join(tmpdir(), 'sivu-instance-'))
  // The compiled module runs from any folder, because it imports only modules of Node itself.
  const source = join(import.meta.dirname, 'instance.ts')
  const { code } = await transformWithOxc(readFileSync(source, 'utf8'), source)
  writeFileSync(join(programs, 'instance.mjs'), code)
  writeFileSync(join(programs, 'starter.mjs'), STARTER)
})

afterAll(() => rmSync(programs, { recursive: true }))

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'sivu-user-data-'))
  started = []
})

afterEach(async () => {
  // Both fields are null while a process runs: a normal end sets the exit code, a kill sets the
  // signal.
  const running = started.filter((child) => child.exitCode === null && child.signalCode === null)
  await Promise.all(
    running.map((child) => {
      child.kill('SIGKILL')
      return once(child, 'exit')
    }),
  )
  // The folder goes only after the processes have ended, so none of them can still be writing to
  // it.
  rmSync(folder, { recursive: true })
})

describe('one instance for each folder', () => {
  it('hands the command line of later starts to the first, early ones included', async () => {
    const instance = await claimInstance(folder, ['first'])
    // No listener is set yet, so the instance has to keep this command line until onSecondStart.
    const second = start('sivu://#/a b', '--flag')
    expect(await nextLine(second)).toBe('second')

    const received: string[][] = []
    instance?.onSecondStart((argv) => received.push(argv))
    // Once the child prints, the listener has already run, because the instance calls it in the
    // same step in which it sends its answer. The odd text checks that line breaks and other
    // scripts survive the transfer.
    await nextLine(start('üñ\n漢字'))
    expect(received).toEqual([['sivu://#/a b', '--flag'], ['üñ\n漢字']])
    expect(await claimInstance(folder, [])).toBe(instance)

    instance?.release()
    expect(await nextLine(start())).toBe('first')
  })

  it('has one winner when many start at once, even over the remains of a crash', async () => {
    // From the second round on, the folder holds the socket of the killed winner, and six starts
    // compete to replace it.
    for (let round = 0; round < 3; round++) {
      const many = Array.from({ length: 6 }, () => start())
      const answers = await Promise.all(many.map(nextLine))
      expect(answers.filter((answer) => answer === 'first')).toHaveLength(1)

      const winner = many[answers.indexOf('first')]
      winner?.kill('SIGKILL')
      // A process that has ended emits no second exit event, so only those still running are
      // awaited.
      await Promise.all(many.map((child) => child.exitCode ?? child.signalCode ?? once(child, 'exit')))
      // A killed winner can't clean up, so its socket stays. Drafts and locks of the other starts
      // must be gone.
      expect(readdirSync(folder)).toEqual(['instance.sock'])
    }
  })

  it('leaves no files behind, and only the same user can connect', async () => {
    const first = start()
    await nextLine(first)
    // The mask leaves the permission bits and drops those for the file type.
    expect(statSync(join(folder, 'instance.sock')).mode & 0o777).toBe(0o600)
    // The end of its input makes the starter exit normally, which runs the cleanup that a kill
    // skips.
    first.stdin?.end()
    await once(first, 'exit')
    expect(readdirSync(folder)).toEqual([])
  })

  it('works in a folder whose path is too long for a socket', async () => {
    // The two parts have 100 characters each, so the path exceeds the limit of 100 bytes and both
    // sides must take the detour through a temporary link.
    const deep = join(folder, 'long '.repeat(20), 'long '.repeat(20))
    const instance = await claimInstance(deep, [])
    const received = new Promise((resolve) => instance?.onSecondStart(resolve))
    expect(await nextLine(startIn(deep, 'hello'))).toBe('second')
    expect(await received).toEqual(['hello'])
    instance?.release()
  })

  it('names the pipe of Windows after the folder, ignoring its case', () => {
    expect(pipeName('C:\\Users\\Ann\\Sivu')).toMatch(/^\\\\\.\\pipe\\sivu-[0-9a-f]{32}$/)
    expect(pipeName('C:\\Users\\Ann\\Sivu')).toBe(pipeName('c:\\users\\ann\\sivu'))
  })
})

const start = (...argv: string[]) => startIn(folder, ...argv)

function startIn(place: string, ...argv: string[]): ChildProcess {
  const child = spawn(process.execPath, [join(programs, 'starter.mjs'), place, ...argv], {
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  started.push(child)
  return child
}

/**
 * Returns the first chunk of output. That is enough because the starter begins with a single short
 * line.
 */
async function nextLine(child: ChildProcess): Promise<string> {
  if (!child.stdout) throw new Error('no output')
  const [bytes] = await once(child.stdout, 'data')
  return String(bytes).trim()
}
