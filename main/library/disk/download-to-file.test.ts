import { readdirSync, readFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { serve, temporaryLibrary } from '../testing/fixtures'
import { downloadToFile } from './download-to-file'

const place = temporaryLibrary()

async function start(answer: RequestListener, abortController?: AbortController) {
  const heard: unknown[] = []
  const download = downloadToFile({
    url: await serve(answer),
    savePath: join(place.sources, 'package'),
    abortController,
    startCallback: () => heard.push('start'),
    progressCallback: (percent) => heard.push(percent),
    completionCallback: (path) => heard.push(path),
    errorCallback: (error) => heard.push(error.name),
  })
  return {
    ...download,
    heard,
    hears: (last: unknown) => vi.waitFor(() => expect(heard.at(-1)).toEqual(last)),
  }
}

const half: RequestListener = (_, response) => response.writeHead(200, { 'content-length': 8 }).write('half')

test('a download tells how it goes and where it is', async () => {
  const { heard, hears } = await start((_, response) =>
    response.writeHead(200, { 'content-length': 4 }).end('file'),
  )
  await hears(join(place.sources, 'package'))
  expect(heard).toEqual(['start', 100, join(place.sources, 'package')])
  expect(readFileSync(join(place.sources, 'package'), 'utf8')).toBe('file')
})

test('a cancelled download leaves no file and says no more', async () => {
  const { cancel, heard, hears } = await start(half)
  await hears(50)
  await cancel()
  expect(readdirSync(place.sources)).toEqual([])
  expect(heard).toEqual(['start', 50])
})

test('its owner’s abort is told while the file arrives, and not before', async () => {
  const controller = new AbortController()
  const { hears } = await start(half, controller)
  await hears(50)
  controller.abort()
  await hears('AbortError')

  const early = new AbortController()
  const { heard } = await start(() => early.abort(), early)
  await pause(50)
  expect(heard).toEqual([])
})
