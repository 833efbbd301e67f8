/*
 * Runs the real try-version program as a child process against small start scripts that stand for
 * a new version. Each script prints a line, waits or exits with a code, and the tests then look at
 * the collected output and at the files left in a temporary user data folder. The old version is a
 * one-line command that prints "old version", so its text in the output shows that the program
 * fell back to it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { hostProgramPath } from '../paths'
import { hasFailed } from './installed-versions'
import { HANDED_OVER_LINE, SET_UP_FAILED_CODE, waitForTrial } from './trial'

/** Tries a new version whose start script is this. */
function tryVersion(startScript: string) {
  const userData = mkdtempSync(join(tmpdir(), 'sivu-trial-'))
  onTestFinished(() => rmSync(userData, { recursive: true }))
  // The child inherits this variable, and `waitForTrial` and `hasFailed` in this process use the
  // same folder.
  vi.stubEnv('SIVU_USER_DATA', userData)
  const folder = join(userData, 'versions/2.0.0')
  mkdirSync(join(folder, 'scripts'), { recursive: true })
  writeFileSync(join(folder, 'scripts/start.mjs'), startScript)
  const oldVersion = ['-e', 'console.log("old version")']
  const trial = spawn(process.execPath, [hostProgramPath('try-version'), folder, ...oldVersion])
  let output = ''
  trial.stdout.on('data', (text) => (output += text))
  // Waits for "close" and not "exit", because the output is complete only when the streams have
  // ended too.
  return { folder, ended: once(trial, 'close').then(() => output) }
}

test('a start during the trial waits until the new version has its window', async () => {
  const { folder, ended } = tryVersion(`import { existsSync } from 'node:fs'
    while (!existsSync(import.meta.dirname + '/window')) await new Promise((resolve) => setTimeout(resolve, 10))
    console.log('Sivu is ready')`)
  // `waitForTrial` returns at once when there is no mark, so the test must not call it before the
  // mark exists.
  await vi.waitFor(() => expect(existsSync(join(folder, '../.trial'))).toBe(true))
  const waiting = waitForTrial()
  writeFileSync(join(folder, 'scripts/window'), '')
  await waiting
  expect(existsSync(join(folder, '.ready'))).toBe(true)
  await ended
})

test('a new version that finds Sivu running has not failed', async () => {
  const { folder, ended } = tryVersion(`console.log('${HANDED_OVER_LINE}')`)
  // The script exits with code 0 without having been ready, which would count as a failure if it
  // had not printed the handover line.
  expect(await ended).not.toContain('old version')
  expect(existsSync(folder)).toBe(true)
})

test.each([
  ['that ends before its window is ready', 0, true],
  ['that could not install its packages', SET_UP_FAILED_CODE, false],
])('a new version %s is replaced by the old one', async (_, code, countsAsBroken) => {
  const { folder, ended } = tryVersion(`process.exit(${code})`)
  expect(await ended).toContain('old version')
  // Both versions are removed, but only the one that ended by itself is marked. Code 75 leaves no
  // mark, so that version can be offered again.
  expect([existsSync(folder), hasFailed('2.0.0')]).toEqual([false, countsAsBroken])
})
