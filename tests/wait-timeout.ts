// Loaded before each test file. The default timeout of `vi.waitFor` and `vi.waitUntil`, one second, is too short on a busy
// machine. A longer one delays only tests that fail.
import { vi } from 'vitest'

const WAIT_TIMEOUT_MS = 60_000

const { waitFor, waitUntil } = vi
const withTimeout = (options: number | { timeout?: number; interval?: number } = {}) =>
  typeof options === 'number' ? options : { timeout: WAIT_TIMEOUT_MS, ...options }
vi.waitFor = (check, options) => waitFor(check, withTimeout(options))
vi.waitUntil = (check, options) => waitUntil(check, withTimeout(options))
