// Loaded into a Node.js process. On each SIGUSR2 it prints the longest time for which the event loop was blocked since the
// signal before.
import { monitorEventLoopDelay } from 'node:perf_hooks'

const delays = monitorEventLoopDelay({ resolution: 1 })
delays.enable()
process.on('SIGUSR2', () => {
  console.log(`Stood still for ${delays.max / 1e6} ms`)
  delays.reset()
})
console.log('The heart beats')
