/*
 * Simulates a kill by copying the journal while the ledger is open, then checks which base the
 * reopened copy gives.
 */
import { appendFileSync, copyFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { resolveUserDataPath } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { Ledger } from './ledger'

ownUserData()

const version = (digest: string) => new Map([['part', digest]])

test.each([
  ['taken from the server', ['old', 'crossed'], ['crossed', 'newer']],
  ['sent to the server', ['crossed', 'old'], ['newer', 'crossed']],
] as const)('what was %s just before a kill is no edit', async (name, before, after) => {
  const [file, leftByKill] = [resolveUserDataPath(name), resolveUserDataPath(`${name} killed`)]
  const ledger = await Ledger.open(file)
  await ledger.note('a', version('old'), version('old'))
  await ledger.note('a', version(before[0]), version(before[1]))
  copyFileSync(file, leftByKill)
  // Without a newline, this tail is dropped on opening; as a complete line it would make the whole
  // ledger count as empty.
  appendFileSync(leftByKill, '["a",{"agr')
  await ledger.close()

  const next = await Ledger.open(leftByKill)
  // In the first case, the noted remote `crossed` now equals the local digest, so it replaces
  // `old` as base.
  expect(next.baseOf('a', version(after[0]), version(after[1]))).toEqual(version('crossed'))
  expect(next.baseOf('a', version(before[0]), version(before[1]))).toEqual(version('old'))
})
