// Loaded before each file of tests. What is waited for ends the waiting, so only a test that fails notices these limits; and
// a second, which is what `vi.waitFor` gives by itself, is little on a busy machine.
import { vi } from 'vitest'

const WAIT_TIMEOUT_MS = 20_000

const { waitFor } = vi
vi.waitFor = (check, options = {}) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: WAIT_TIMEOUT_MS, ...options })
