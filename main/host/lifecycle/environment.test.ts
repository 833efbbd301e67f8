/*
 * Checks that the graphics card is refused for release 6.1 on Windows but not on Linux.
 */
import { expect, test } from 'vitest'
import { canUseGpu } from './environment'

test.each([
  ['win32', '6.1.7601', false],
  ['win32', '10.0.22631', true],
  ['linux', '6.1.0-18-amd64', true],
  ['linux', '6.12.9', true],
] as const)('on %s %s the graphics card is used: %s', (system, release, isUsed) => {
  expect(canUseGpu(system, release)).toBe(isUsed)
})
