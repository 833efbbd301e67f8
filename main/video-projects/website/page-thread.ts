// Reads pages for `fetch-website.ts`, which can end this thread when a page takes too long.
import { parentPort } from 'node:worker_threads'
import { messageOf } from '../../../base/values'
import { readPage } from './read-page'

type Request = { id: number } & Parameters<typeof readPage>[0]

parentPort?.on('message', ({ id, ...page }: Request) => {
  try {
    parentPort?.postMessage({ id, result: readPage(page) })
  } catch (error) {
    parentPort?.postMessage({ id, error: { name: 'Error', message: messageOf(error) } })
  }
})
