// Reads the response to a PROPFIND. Nothing in it is trusted, so only the resource itself and its direct children are
// used.
import { Parser } from 'htmlparser2'
import type { Answer } from './connection'
import { SyncError } from './errors'

export interface RemoteEntry {
  isFolder: boolean
  /** In bytes; undefined when the server does not say. */
  size: number | undefined
  /**
   * Differs from the stamp of every earlier version of the file. Undefined when the server gives neither tag nor time.
   */
  stamp: string | undefined
  /**
   * Without an entity tag only the time in whole seconds tells versions of equal size apart. This is the moment, on our
   * clock, from which a new version gets another time.
   */
  distinctFrom: number
}

export interface Listing {
  self: RemoteEntry
  children: Map<string, RemoteEntry>
}

const TEXT_PROPERTIES = ['href', 'getcontentlength', 'getlastmodified', 'getetag'] as const

type Properties = Partial<Record<(typeof TEXT_PROPERTIES)[number], string>> & { collection?: true }

/** One second, and a little more because file times lag behind the clock. */
const TIME_STEP_MS = 1020

export async function readListing({ status, headers, url, chunks }: Answer): Promise<Listing> {
  const noListing = () =>
    new SyncError('webdavAddressWrong', `The answer from ${url.origin}${url.pathname} is no WebDAV listing`, {
      detail: `${url.origin}${url.pathname}`,
    })
  if (status !== 207) throw noListing()
  const serverTime = Date.parse(headers.get('date') ?? '')
  const ownSegments = toSegments(url.href, url)
  const ownPath = ownSegments && toComposedPath(ownSegments)
  const children = new Map<string, RemoteEntry>()
  let self: RemoteEntry | undefined
  const isComplete = await parseResponses(chunks, (properties) => {
    const segments = properties.href ? toSegments(properties.href.trim(), url) : undefined
    if (!segments) return
    if (toComposedPath(segments) === ownPath) self = toEntry(properties, serverTime)
    const name = segments.pop()
    if (name && toComposedPath(segments) === ownPath) children.set(name, toEntry(properties, serverTime))
  })
  // With a listing that is incomplete or about other paths, the server's files would seem to be missing.
  if (!isComplete || !self) throw noListing()
  return { self, children }
}

/** Returns whether a name stands for a single entry of its folder on every system. */
export const isPlainName = (name: string) => name !== '.' && name !== '..' && !/[/\\\0]/.test(name)

/** Returns whether the XML was complete. */
async function parseResponses(chunks: Answer['chunks'], onResponse: (properties: Properties) => void) {
  let properties: Properties = {}
  let text = ''
  let isComplete = false
  const localName = (tag: string) => tag.slice(tag.indexOf(':') + 1)
  const parser = new Parser(
    {
      onopentagname(tag) {
        text = ''
        if (localName(tag) === 'response') properties = {}
        if (localName(tag) === 'collection') properties.collection = true
      },
      ontext(piece) {
        text += piece
      },
      onclosetag(tag, isImplied) {
        const name = localName(tag)
        const property = TEXT_PROPERTIES.find((one) => one === name)
        if (property && text.trim()) properties[property] ??= text
        if (name === 'response') onResponse(properties)
        if (name === 'multistatus' && !isImplied) isComplete = true
      },
    },
    { xmlMode: true },
  )
  const decoder = new TextDecoder()
  for await (const chunk of chunks) parser.write(decoder.decode(chunk, { stream: true }))
  parser.end()
  return isComplete
}

/** Some servers compose letters such as "ü" in the paths that they are asked for. */
const toComposedPath = (segments: string[]) => segments.join('/').normalize()

/** Returns the names in an address, or undefined if one of them isn't a plain name. */
function toSegments(href: string, base: URL): string[] | undefined {
  if (/\\|(^|\/)(\.|%2e){1,2}(\/|$)/i.test(href)) return undefined // `URL` would resolve these silently.
  try {
    const segments = new URL(href, base).pathname.split('/').filter(Boolean).map(decodeURIComponent)
    return segments.every(isPlainName) ? segments : undefined
  } catch {
    return undefined
  }
}

function toEntry(properties: Properties, serverTime: number): RemoteEntry {
  const length = properties.getcontentlength?.trim() ?? ''
  const size = /^\d+$/.test(length) ? Number(length) : undefined
  const modified = Date.parse(properties.getlastmodified ?? '')
  const tag = properties.getetag?.trim().replace(/^W\//, '') // Apache calls a tag weak during its first second.
  const ageMs = Math.max(0, serverTime - modified) || 0
  return {
    isFolder: Boolean(properties.collection),
    size,
    stamp: tag || modified ? `${size} ${modified} ${tag ?? ''}` : undefined,
    distinctFrom: tag || !modified ? 0 : Date.now() + TIME_STEP_MS - ageMs,
  }
}
