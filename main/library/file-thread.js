// Does small file work for `file-work.ts`. Node.js starts this file as it is, also from the sources; that is why it is
// no TypeScript.
import fs from 'node:fs'
import { parentPort } from 'node:worker_threads'

parentPort.on('message', ({ id, calls }) => {
  try {
    let result
    for (const [name, ...args] of calls) result = fs[name](...args)
    parentPort.postMessage({ id, result })
  } catch ({ name, message, code }) {
    parentPort.postMessage({ id, error: { name, message, code } }) // else the code would get lost on the way
  }
})
