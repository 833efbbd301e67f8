// Loaded into a Node.js process: prints after each SIGUSR2 how long it has stood still at most since the one before.
import { monitorEventLoopDelay } from 'node:perf_hooks'

const delays = monitorEventLoopDelay({ resolution: 1 })
delays.enable()
process.on('SIGUSR2', () => {
  console.log(`Stood still for ${delays.max / 1e6} ms`)
  delays.reset()
})
console.log('The heart beats')
