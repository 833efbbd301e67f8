import type { Protocol } from 'devtools-protocol'
import type { Session } from '../chromium/session'
import { readStream } from '../chromium/stream'

type Paused = Protocol.Fetch.RequestPausedEvent
type Headers = Protocol.Fetch.HeaderEntry[]

const LONGEST_DOCUMENT_BYTES = 50_000_000 // More doesn't fit into one message to the browser.
const ABOUT_THE_BODY = ['content-encoding', 'content-length', 'transfer-encoding'] // The body is passed on decoded.

/**
 * Lets a frame show sites that forbid framing. Only that ban is removed from their responses, and only for this frame.
 * What a site forbids to the frames inside it stays forbidden.
 */
export async function allowFraming(site: Session, frameId: string): Promise<void> {
  site.on('Fetch.requestPaused', (paused) => {
    const { requestId } = paused
    const headers = paused.frameId === frameId ? headersWithoutBan(paused) : undefined
    if (!headers) return site.post('Fetch.continueRequest', { requestId })
    answerWith(headers, site, paused).catch(() => {
      site.post('Fetch.failRequest', { requestId, errorReason: 'Failed' })
    })
  })
  await site.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Response' }] })
}

/** Returns undefined when there is no ban. */
function headersWithoutBan({ responseStatusCode: code, responseHeaders = [] }: Paused): Headers | undefined {
  const isRedirect = code !== undefined && code >= 300 && code < 400
  if (code === undefined || isRedirect) return undefined
  const headers = responseHeaders.flatMap(withoutBan)
  const isChanged = headers.some((header, index) => header !== responseHeaders[index])
  return isChanged || headers.length < responseHeaders.length ? headers : undefined
}

function withoutBan(header: Protocol.Fetch.HeaderEntry): Headers {
  const name = header.name.toLowerCase()
  if (name === 'x-frame-options') return []
  if (name !== 'content-security-policy') return [header]
  const value = header.value.replace(/\bframe-ancestors\b[^;,]*/gi, '')
  return value === header.value ? [header] : [{ name: header.name, value }]
}

/**
 * Sends the headers together with the body, because the browser's framing check ignores headers that are changed alone.
 */
async function answerWith(headers: Headers, site: Session, paused: Paused): Promise<void> {
  const { requestId, responseStatusCode = 200 } = paused
  const { stream } = await site.send('Fetch.takeResponseBodyAsStream', { requestId })
  const body = await readStream(site, stream, LONGEST_DOCUMENT_BYTES)
  await site.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: responseStatusCode,
    responseHeaders: headers.filter(({ name }) => !ABOUT_THE_BODY.includes(name.toLowerCase())),
    body: body.toString('base64'),
  })
}
