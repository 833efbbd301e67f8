import { createReadStream } from 'node:fs'
import { open, realpath, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { basename, isAbsolute, relative } from 'node:path'
import { lookup } from 'mrmime'
import type { FileAddresses } from '../types'

const CHUNK_BYTES = 2 ** 20 // Loads a large scan in half the time of the default.

/** Sends local files to the application's pages, with byte ranges so that media can seek. */
export class LocalFiles implements FileAddresses {
  /** The allowed folders. If one has a name as its value, only files of that name are allowed in it. */
  readonly #folders = new Map<string, string | undefined>()

  allow(folder: string, name?: string) {
    this.#folders.set(folder, name)
  }

  async send(path: string, request: IncomingMessage, response: ServerResponse) {
    const file = await this.#allowedFile(path)
    if (!file) return response.writeHead(404).end()

    const type = typeOf(file.path)
    if (/^(?:audio|video)\//.test(type) && (await isPlaylist(file.path))) return response.writeHead(415).end()

    const range = parseRange(request.headers.range, file.size)
    if (range === 'unsatisfiable') {
      return response.writeHead(416, { 'content-range': `bytes */${file.size}` }).end()
    }
    const { start, end } = range ?? { start: 0, end: file.size - 1 }
    response.writeHead(range ? 206 : 200, {
      'accept-ranges': 'bytes',
      'content-length': end - start + 1,
      'content-type': type,
      ...(range && { 'content-range': `bytes ${start}-${end}/${file.size}` }),
    })
    if (request.method === 'HEAD' || file.size === 0) return response.end()
    createReadStream(file.path, { start, end, highWaterMark: CHUNK_BYTES })
      .on('error', () => response.destroy())
      .pipe(response)
  }

  /** Resolves symbolic links first, so that none can lead out of the allowed folders. */
  async #allowedFile(path: string) {
    const real = await realpath(path).catch(() => undefined)
    if (!real) return undefined
    for (const [folder, name] of this.#folders) {
      if (name && basename(real) !== name) continue
      const realFolder = await realpath(folder).catch(() => undefined)
      if (!realFolder || !isInside(realFolder, real)) continue
      const stats = await stat(real)
      return stats.isFile() ? { path: real, size: stats.size } : undefined
    }
  }
}

/** The browser would request the addresses in a playlist, even if the file has the ending of another format. */
async function isPlaylist(path: string): Promise<boolean> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(64), 0, 64)
    return buffer.toString('utf8', 0, bytesRead).includes('#EXTM3U')
  } finally {
    await file.close()
  }
}

function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '' && !isAbsolute(way) && way.split(/[\\/]/)[0] !== '..'
}

/** Returns undefined for the whole file, also when the header has an unsupported form, such as several ranges. */
function parseRange(header: string | undefined, size: number) {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!first && !last) return undefined
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return start <= end ? { start, end } : 'unsatisfiable'
}

const moreTypes: Record<string, string> = {
  avi: 'video/x-msvideo',
  flac: 'audio/flac',
  mkv: 'video/x-matroska',
}

const typeOf = (path: string) =>
  lookup(path) ?? moreTypes[path.slice(path.lastIndexOf('.') + 1).toLowerCase()] ?? 'application/octet-stream'
