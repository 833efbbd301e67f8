/*
 * Starts real shells and checks that their descendants end with them, whether by an abort or by
 * the death of the host, and that errors carry the cause. Process states are read from `/proc`, so
 * the tests need Linux.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { build } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import { readProcessOutput, runProcess, startProcess } from './child-process'

/** Starts a grandchild, prints its id and waits. */
const WITH_GRANDCHILD = ['-c', 'sleep 600 & echo $!; wait']

/**
 * The first output is the id with a line break, which `Number` ignores.
 */
const readPid = async (output: Readable) => Number(String((await once(output, 'data'))[0]))

function isRunning(pid: number): boolean {
  try {
    // The state follows the name in brackets, as in `42 (sleep) Z 1`; Z is a zombie, which has
    // ended.
    return !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, 'utf8')) // A container may never reap an orphan.
  } catch {
    return false
  }
}

test('an abort kills the descendants too', async () => {
  const abort = new AbortController()
  const grandchild = await readPid(startProcess('sh', WITH_GRANDCHILD, { signal: abort.signal }).stdout)
  expect(isRunning(grandchild)).toBe(true)
  abort.abort()
  await expect.poll(() => isRunning(grandchild)).toBe(false)
})

test('no descendant survives a killed host', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-child-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(
    join(folder, 'host.ts'),
    `import { startProcess } from '${join(import.meta.dirname, 'child-process.ts')}'
     startProcess('sh', ${JSON.stringify(WITH_GRANDCHILD)}).stdout.pipe(process.stdout)`,
  )
  // Bundles the host with its import into one JavaScript file that Node can run. The output folder
  // also holds the source, so it must not be emptied.
  await build({
    configFile: false,
    logLevel: 'silent',
    build: {
      ssr: join(folder, 'host.ts'),
      outDir: folder,
      emptyOutDir: false,
      rolldownOptions: { output: { entryFileNames: 'host.mjs' } },
    },
  })
  const host = spawn(process.execPath, [join(folder, 'host.mjs')])
  const grandchild = await readPid(host.stdout)
  expect(isRunning(grandchild)).toBe(true)
  // SIGKILL can't be caught, so the host has no chance to clean up itself.
  host.kill('SIGKILL')
  await expect.poll(() => isRunning(grandchild)).toBe(false)
})

test('failures say what went wrong', async () => {
  // The message joins the exit code with what the program wrote to stderr.
  await expect(readProcessOutput('sh', ['-c', 'echo bad >&2; exit 3'])).rejects.toThrow(
    'sh ended with 3\nbad',
  )
  await expect(runProcess('no-such-program', [])).rejects.toThrow('ENOENT')
  await expect(runProcess('sleep', ['600'], { signal: AbortSignal.timeout(20) })).rejects.toThrow(/abort/)
})
