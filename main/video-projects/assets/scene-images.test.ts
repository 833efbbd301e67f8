/*
 * Checks which scene gets which picture, with a local web server in the role of the website and
 * real files on disk. The server offers one address for each reason to refuse a picture, followed
 * by two good ones, and the numbers in the resulting file names tell which addresses were used. No
 * AI service is reached: generation stops at the missing model, and the parser of its answers is
 * tested directly.
 */
import { once } from 'node:events'
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { range } from 'es-toolkit'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Storyboard } from '../storyboard/storyboard'
import type { WebsiteContent } from '../website/website-content'
import { parseImageGenerationResponse } from './generate-image'
import { prepareSceneImages } from './scene-images'

/**
 * 2008 bytes, which is above the minimum size. Only the signature is real, because nothing here
 * decodes the picture.
 */
const png = Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), Buffer.alloc(2000)])

/** By path: the content type and the body. */
const served: Record<string, [type: string, body: Uint8Array]> = {
  '/svg': ['image/svg+xml', Buffer.from('<svg/>'.repeat(500))],
  '/page': ['text/html', png],
  '/tiny': ['image/png', png.subarray(0, 1000)],
  '/one': ['image/png', png],
  '/two': ['image/webp', Buffer.from(`RIFF....WEBP${' '.repeat(2000)}`)],
}
const server = createServer(({ url = '' }, response) => {
  const [type, body] = served[url] ?? []
  if (!type) return response.writeHead(404).end()
  response.setHeader('content-type', type).end(body)
})
const folder = mkdtempSync(join(tmpdir(), 'sivu-images-'))
const own = join(folder, 'Own.JPG')
/**
 * Filled in beforeAll, since the port is known only once the server listens.
 */
let imageUrls: string[] = []

beforeAll(async () => {
  // The bytes are a PNG, but a picture of the user's is named after its own extension, in lower
  // case.
  writeFileSync(own, png)
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // The order decides the expected names. The first four fail: not found, a format without a
  // signature, a page instead of an image, and 1000 bytes where 1024 are needed. The good ones are
  // therefore numbers 5 and 6.
  imageUrls = ['/missing', ...Object.keys(served)].map((path) => origin + path)
})
afterAll(() => {
  server.close()
  rmSync(folder, { recursive: true })
})

const prepare = async (imageMode: string | undefined, manualImagePaths: string[]) => {
  // A new folder for each call, so that the count below sees only its own files.
  const assetsPath = mkdtempSync(join(folder, 'assets-'))
  const { storyboard, assets, imageError } = await prepareSceneImages({
    assetsPath,
    source: { imageUrls } as WebsiteContent,
    storyboard: { scenes: range(4).map((index) => ({ id: `${index}` })) } as Storyboard,
    stylePrompt: '',
    imageMode,
    manualImagePaths,
  })
  // Each stored file must have its asset, so refused downloads may leave nothing behind. The
  // pattern drops the folders from the listing.
  expect(
    readdirSync(assetsPath, { recursive: true }).filter((name) => /\.\w+$/.test(String(name))),
  ).toHaveLength(assets.length)
  return { images: storyboard.scenes.map(({ imagePath }) => imagePath), imageError }
}

test("scenes get the user's pictures, then those of the website that a browser can draw", async () => {
  const missing = 'Image generation model is not configured.'
  // The second path doesn't exist, so that scene falls through to the website. The addresses run
  // out before the fourth scene, which leaves it to the generation and its error.
  expect(await prepare(undefined, [own, join(folder, 'gone.png')])).toEqual({
    images: [
      'assets/manual-images/manual-01.jpg',
      'assets/source-images/source-05.png',
      'assets/source-images/source-06.webp',
      undefined,
    ],
    imageError: missing,
  })
  const ownOnly = ['assets/manual-images/manual-01.jpg', undefined, undefined, undefined]
  expect(await prepare('generate', [own])).toEqual({ images: ownOnly, imageError: missing })
  // These modes neither download nor generate, so there is no error about a model either.
  for (const mode of ['manual', 'website']) expect(await prepare(mode, [own])).toEqual({ images: ownOnly })
})

const data = png.toString('base64')

test.each([
  ['the usual form', { data: [{ b64_json: data }] }, { bytes: png }],
  ['a data URL beside the list', { data: [], base64: `data:image/png;base64,${data}` }, { bytes: png }],
  ['an address', { data: [{ image_url: 'HTTPS://example.org/a' }] }, { url: 'HTTPS://example.org/a' }],
])('a generated picture is found in %s', (_form, reply, image) => {
  expect(parseImageGenerationResponse(reply)).toEqual(image)
})

// A relative address, a list whose entry is no object, data that has no picture's signature, and a
// reply that is no object.
test.each([{ url: '/relative.png' }, { data: [null] }, { b64_json: 'bm90IGFuIGltYWdl' }, 'text'])(
  'an answer without a picture is an error: %j',
  (reply) => {
    expect(() => parseImageGenerationResponse(reply)).toThrow('did not contain an image')
  },
)
