import { Channel, type Operations } from './channel'

/** The last line of a `NAME.child.ts`: lets `startChild` call these operations. */
export function serve(operations: Operations) {
  new Channel(process.stdin, process.stdout, operations)
  process.stdin.on('end', () => process.exit())
}
