// Loaded before everything else: it keeps the memory for new objects as small as it is at the start. That would grow with
// the first few megabytes, and sorting out so much at once, when long lists arrive, stops the host for 100 ms and more.
// In small portions it takes no longer altogether.
import { setFlagsFromString } from 'node:v8'

function keepPausesShort() {
  setFlagsFromString('--semi-space-growth-factor=1')
  // With so little to do, the host would only wait for the threads that help: on a busy machine they come late.
  setFlagsFromString('--no-parallel-scavenge')
}

keepPausesShort()
process.on('worker', (thread) => thread.once('online', keepPausesShort)) // each new thread sets it back for all
