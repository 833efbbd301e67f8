// Keeps the pauses of V8's garbage collection short. V8 would enlarge its space for new objects within the first few
// megabytes, and collecting a large one while long lists arrive stops the host for over 100 ms. Many small collections
// take no longer in total. Must be imported before everything else.
import { setFlagsFromString } from 'node:v8'

function keepPausesShort() {
  setFlagsFromString('--semi-space-growth-factor=1')
  // Helper threads aren't worth it for a small space: on a busy machine they start late, and the host waits for them.
  setFlagsFromString('--no-parallel-scavenge')
}

keepPausesShort()
process.on('worker', (thread) => thread.once('online', keepPausesShort)) // A new thread resets the flags for the process.
