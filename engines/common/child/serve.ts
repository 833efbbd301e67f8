import { setFlagsFromString } from 'node:v8'
import { Channel, type Operations } from './channel'

/** Lets `startChild` call these operations. Call this in the last line of a `NAME.child.ts`. */
export function serve(operations: Operations) {
  // By default V8 lets a busy heap grow to four times what is in use, so a long job would need much more memory than a
  // short one.
  setFlagsFromString('--heap-growing-percent=25')
  new Channel(process.stdin, process.stdout, operations)
  process.stdin.on('end', () => process.exit())
}
