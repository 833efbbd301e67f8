/*
 * Runs `downloadRemoteFile` and `fetchInto` against servers that `serve` starts with a handler for
 * each case. Most tests write to the same name in the sources folder, so what counts is the
 * content left there or the message of the rejection.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import type { RequestListener, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { serve, temporaryLibrary } from '../../library/testing/fixtures'
import { downloadRemoteFile, fetchInto } from './remote-file'

const place = temporaryLibrary()

/**
 * The location may be relative: at /5, "4" leads to /4, because the client resolves it against the
 * current address.
 */
const redirect = (response: ServerResponse, to: string) =>
  response.writeHead(302, { location: to }).end('moved')

/** /5 leads to /4, and so on; /0 is the file. */
const countDown: RequestListener = ({ url = '' }, response) => {
  const left = Number(url.slice(1))
  if (left === 0) response.end('the file')
  else redirect(response, `${left - 1}`)
}

test('redirects are followed, five at most', async () => {
  const address = await serve(countDown)
  const target = join(place.sources, 'file')
  // Five redirects make six requests, /5 to /0, which is the limit; /6 would need a seventh. The
  // spaces around the address must be trimmed.
  await downloadRemoteFile(` ${address}/5 `, target)
  expect(readFileSync(target, 'utf8')).toBe('the file')
  await expect(downloadRemoteFile(`${address}/6`, target)).rejects.toThrow('Too many redirects')
})

test('a compressed answer is unpacked, whatever its length says', async () => {
  const packed = gzipSync('the file')
  // The length counts the packed bytes, not the eight that reach the file.
  const headers = { 'content-encoding': 'gzip', 'content-length': packed.length }
  const address = await serve((_, response) => response.writeHead(200, headers).end(packed))
  await downloadRemoteFile(address, join(place.sources, 'file'))
  expect(readFileSync(join(place.sources, 'file'), 'utf8')).toBe('the file')
})

test.each<[string, RequestListener, string]>([
  ['is cut off', (_, response) => cutOff(response, { 'content-length': 10 }), 'aborted'],
  ['is cut off at an unknown length', (_, response) => cutOff(response, {}), 'Premature close'],
  ['is missing', (_, response) => response.writeHead(404).end('no such file'), 'status code: 404'],
  ['is empty on purpose', (_, response) => response.writeHead(204).end(), 'status code: 204'],
  ['lies on the disk', (_, response) => redirect(response, 'file:///etc/passwd'), 'Invalid remote file url'],
])('a file that %s fails, and what was there stays', async (_, answer, reason) => {
  writeFileSync(join(place.sources, 'file'), 'old')
  const download = downloadRemoteFile(await serve(answer), join(place.sources, 'file'))
  await expect(download).rejects.toThrow(reason)
  // No partly written file may remain beside the old one.
  expect(readdirSync(place.sources)).toEqual(['file'])
  expect(readFileSync(join(place.sources, 'file'), 'utf8')).toBe('old')
})

/**
 * Leaves the response unfinished: four of ten promised bytes arrive, or the closing chunk is
 * missing when no length is given. The pause lets the first part reach the client before the
 * connection closes.
 */
async function cutOff(response: ServerResponse, headers: Record<string, number>) {
  response.writeHead(200, headers).write('half')
  await pause(20)
  response.socket?.end()
}

test('a server that never answers is given up', async () => {
  const address = await serve(() => {})
  // Replaces the default limit of 30 seconds.
  const download = fetchInto(address, join(place.sources, 'file'), { answerTimeoutMs: 50 })
  await expect(download).rejects.toThrow('stopped answering')
})
