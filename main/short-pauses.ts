// Loaded before everything else: it keeps the memory for new objects as small as it is at the start. That would grow with
// the first few megabytes, and sorting out so much at once, when long lists arrive, stops the host for 100 ms and more.
// In small portions it takes no longer altogether.
import { setFlagsFromString } from 'node:v8'

const keepSmall = () => setFlagsFromString('--semi-space-growth-factor=1')

keepSmall()
process.on('worker', (thread) => thread.once('online', keepSmall)) // each new thread sets it back for all
