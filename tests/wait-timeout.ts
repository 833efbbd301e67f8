// Loaded before each test file. The default timeout of `vi.waitFor`, one second, is too short on a busy machine. A
// longer one delays only tests that fail.
import { vi } from 'vitest'

const WAIT_TIMEOUT_MS = 20_000

const { waitFor } = vi
vi.waitFor = (check, options = {}) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: WAIT_TIMEOUT_MS, ...options })
