/*
 * Starts a file operation that can't finish and checks that exitProcess still ends the process,
 * through a SIGKILL sent from an exit listener. The real exit and kill are mocked, so the test
 * calls that listener itself.
 */
import { execFileSync } from 'node:child_process'
import { closeSync, mkdtempSync, openSync, rmSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { exitProcess } from './exit'

test.skipIf(process.platform === 'win32')('a file that never opens keeps no process alive', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-exit-'))
  const pipe = join(folder, 'pipe') // Opening it to read waits for a writer.
  execFileSync('mkfifo', [pipe])
  const exit = vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
  const kill = vi.spyOn(process, 'kill').mockReturnValue(true)
  const opening = open(pipe)
  // Remembered so that only the listener added by exitProcess runs below, not those of the test
  // runner.
  const others = process.listeners('exit')

  await exitProcess(0)
  expect(exit).toHaveBeenCalledWith(0)
  const added = process.listeners('exit').filter((listener) => !others.includes(listener))
  for (const listener of added) {
    process.off('exit', listener)
    listener(0)
  }
  expect(kill).toHaveBeenCalledWith(process.pid, 'SIGKILL')

  // This gives the pipe its writer, so the pending open completes and can be closed.
  const writer = openSync(pipe, 'r+')
  await (await opening).close()
  closeSync(writer)
  rmSync(folder, { recursive: true })
})
