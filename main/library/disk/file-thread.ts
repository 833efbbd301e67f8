// The worker thread behind `file-work.ts`.
import fs from 'node:fs'
import { parentPort } from 'node:worker_threads'
import type { Call } from './file-work'

parentPort?.on('message', ({ id, calls }: { id: number; calls: Call[] }) => {
  try {
    let result: unknown
    for (const [name, ...args] of calls) result = Reflect.apply(fs[name], fs, args)
    parentPort?.postMessage({ id, result })
  } catch (error) {
    // Structured cloning would drop the error's code.
    const { name, message, code } = error as NodeJS.ErrnoException
    parentPort?.postMessage({ id, error: { name, message, code } })
  }
})
