import { readdirSync, readFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { serve, temporaryLibrary } from '../testing/fixtures'
import { downloadToFile } from './download-to-file'

const place = temporaryLibrary()

async function start(answer: RequestListener, abortController?: AbortController) {
  const calls: unknown[] = []
  const download = downloadToFile({
    url: await serve(answer),
    savePath: join(place.sources, 'package'),
    abortController,
    startCallback: () => calls.push('start'),
    progressCallback: (percent) => calls.push(percent),
    completionCallback: (path) => calls.push(path),
    errorCallback: (error) => calls.push(error.name),
  })
  return {
    ...download,
    calls,
    waitForCall: (last: unknown) => vi.waitFor(() => expect(calls.at(-1)).toEqual(last)),
  }
}

const half: RequestListener = (_, response) => response.writeHead(200, { 'content-length': 8 }).write('half')

test('a download tells how it goes and where it is', async () => {
  const { calls, waitForCall } = await start((_, response) =>
    response.writeHead(200, { 'content-length': 4 }).end('file'),
  )
  await waitForCall(join(place.sources, 'package'))
  expect(calls).toEqual(['start', 100, join(place.sources, 'package')])
  expect(readFileSync(join(place.sources, 'package'), 'utf8')).toBe('file')
})

test('a cancelled download leaves no file and says no more', async () => {
  const { cancel, calls, waitForCall } = await start(half)
  await waitForCall(50)
  await cancel()
  expect(readdirSync(place.sources)).toEqual([])
  expect(calls).toEqual(['start', 50])
})

test('its owner’s abort is told while the file arrives, and not before', async () => {
  const controller = new AbortController()
  const { waitForCall } = await start(half, controller)
  await waitForCall(50)
  controller.abort()
  await waitForCall('AbortError')

  const early = new AbortController()
  const { calls } = await start(() => early.abort(), early)
  await pause(50)
  expect(calls).toEqual([])
})
