// Loaded before each test file of the window. In a VM context jsdom's own `crypto` and `performance` are used, which lack
// parts that every browser has; those of Node.js have them.
import { webcrypto } from 'node:crypto'
import { performance } from 'node:perf_hooks'

Object.defineProperties(globalThis, {
  crypto: { value: webcrypto, configurable: true, writable: true },
  performance: { value: performance, configurable: true, writable: true },
})
