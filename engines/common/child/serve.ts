import { setFlagsFromString } from 'node:v8'
import { Channel, type Operations } from './channel'

/** The last line of a `NAME.child.ts`: lets `startChild` call these operations. */
export function serve(operations: Operations) {
  // V8 lets a busy heap grow to four times what is in use; a long job would then take far more than a short one.
  setFlagsFromString('--heap-growing-percent=25')
  new Channel(process.stdin, process.stdout, operations)
  process.stdin.on('end', () => process.exit())
}
