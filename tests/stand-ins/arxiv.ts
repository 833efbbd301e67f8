// arXiv's export API and its PDFs, with invented papers. A query that breaks the terms of use is answered with 429.
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { fixturePdf } from '../pdf-library'

/**
 * The gap counts from the moment a query is accepted, not from the end of its answer.
 */
const MIN_REQUEST_GAP_MS = 3000
/**
 * Gives the ids 2401.00001v2 to 2401.00150v2, enough for a caller to need several pages of, say,
 * 100.
 */
const PAPER_COUNT = 150

/**
 * A scripted answer for one query. Refusals are used up in the order in which they were added.
 */
export interface Refusal {
  status: number
  /**
   * Sent as the `Retry-After` header. It also lengthens the enforced gap if it exceeds the usual
   * one: 10 means 10,000 ms, while 2 leaves it at 3000 ms.
   */
  retryAfterSeconds?: number
}

export type ArxivStandIn = Awaited<ReturnType<typeof startArxiv>>

/** `answerDelayMs` is the time that a query takes. The caller has to stop the server. */
export async function startArxiv(answerDelayMs = 0) {
  const queries: URLSearchParams[] = []
  const refusals: Refusal[] = []
  /** Downloads that fail, by the paper's id: they stall half-way, or give a web page instead of the PDF. */
  const pdfFaults = new Map<string, 'stall' | 'waiting page'>()
  const violations: string[] = []
  // Time in epoch milliseconds before which a query counts as a violation. The 0 lets the first
  // query through at once.
  let notBefore = 0
  // Covers slow answers: with an `answerDelayMs` above the gap, a second query is still a
  // violation while the first is open.
  let isAnswering = false

  async function answerQuery({ searchParams, search }: URL, response: ServerResponse) {
    // A violation returns before any state changes, so it is missing from `queries`, uses up no
    // refusal and doesn't extend the gap.
    if (isAnswering || Date.now() < notBefore) {
      violations.push(search)
      return response.writeHead(429).end('Rate exceeded.')
    }
    queries.push(searchParams)
    isAnswering = true
    // "close" also comes when the client gives up early, so an aborted query doesn't block later
    // ones for good. The gap still applies to them.
    response.on('close', () => {
      isAnswering = false
    })
    // With no refusal queued, `status` is undefined and the query gets its normal answer.
    const { status, retryAfterSeconds = 0 } = refusals.shift() ?? {}
    // Set before the wait below, so the delay counts towards the gap: after an answer that took
    // 1000 ms, the client has to wait another 2000 ms.
    notBefore = Date.now() + Math.max(MIN_REQUEST_GAP_MS, retryAfterSeconds * 1000)
    await wait(answerDelayMs)
    if (retryAfterSeconds) response.setHeader('Retry-After', retryAfterSeconds)
    if (status) return response.writeHead(status, { 'Content-Type': 'text/html' }).end('<p>Unavailable')

    const ids = searchParams.get('id_list')?.split(',') ?? []
    // One malformed id fails the whole query. "2401.00007" and "2401.00007v2" pass, "2401.7"
    // doesn't.
    const badId = ids.find((id) => !/^\d{4}\.\d{4,5}(v\d+)?$/.test(id))
    response.writeHead(badId ? 400 : 200, { 'Content-Type': 'application/atom+xml; charset=utf-8' })
    if (badId) return response.end(errorFeed(`incorrect id format for ${badId}`))
    const start = Number(searchParams.get('start'))
    const found = findPapers(searchParams.get('search_query') ?? '', ids)
    // With `start` 100 and `max_results` 100, this gives papers 101 to 150, while the feed still
    // reports the total of 150. Without `max_results` the page is empty.
    const page = found.slice(start, start + Number(searchParams.get('max_results')))
    response.end(paperFeed(page, url, found.length))
  }

  // Every id gets the same PDF, even one that no paper has. A fault stays in force for repeated
  // downloads until it is removed from the map.
  function answerPdf(id: string, response: ServerResponse) {
    const fault = pdfFaults.get(id)
    if (fault === 'waiting page') return response.writeHead(200, { 'Content-Type': 'text/html' }).end('Wait')
    const { pdf } = fixturePdf('paper')
    response.writeHead(200, { 'Content-Type': 'application/pdf', 'Content-Length': pdf.length })
    // The header promised the full length and the response is never ended, so the client waits for
    // the second half until it aborts or the server stops.
    if (fault === 'stall') response.write(pdf.subarray(0, Math.ceil(pdf.length / 2)))
    else response.end(pdf)
  }

  const server = createServer((request, response) => {
    const address = new URL(request.url ?? '', url)
    // The lazy group leaves out an optional extension: "/pdf/2401.00007v2.pdf" gives
    // "2401.00007v2", the form that keys of `pdfFaults` need.
    const pdfId = /^\/pdf\/(.+?)(\.pdf)?$/.exec(address.pathname)?.[1]
    if (address.pathname === '/api/query') void answerQuery(address, response)
    else if (pdfId) answerPdf(pdfId, response)
    else response.writeHead(404).end()
  }).listen(0, '127.0.0.1')
  // The port is chosen by the system, so the address can be read only once the server listens.
  await once(server, 'listening')
  const url: string = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  return {
    url,
    queries,
    /** The queries that were answered with 429. */
    violations,
    pdfFaults,
    refuseNext: (refusal: Refusal) => void refusals.push(refusal),
    stop() {
      server.close()
      // Ends stalled downloads too, which `close` alone would wait for.
      server.closeAllConnections()
    },
  }
}

const TOPICS = ['Reading Order', 'C++ in R&D', 'Footnotes', 'Sparse Retrieval', 'Marginalia']

/** Papers are numbered from 1. */
export const paperId = (number: number) => `2401.${String(number).padStart(5, '0')}v2`
/**
 * The line break and indentation are part of the title, so clients have to collapse whitespace.
 * Paper 3 is about "Sparse Retrieval", as is every fifth one after it.
 */
const titleOf = (number: number) =>
  `Paper ${number}: ${TOPICS[number % TOPICS.length]} as a\n  Training Signal`

/** Every category contains every paper. Other terms are searched for in the titles. */
function findPapers(query: string, ids: string[]): number[] {
  // "cat:cs.AI AND ti:Sparse" leaves "ti:Sparse", which is searched for as "Sparse", with case,
  // and finds 30 papers.
  const terms = query.split(' AND ').filter((term) => !term.startsWith('cat:'))
  return Array.from({ length: PAPER_COUNT }, (_, index) => index + 1)
    .filter((number) => terms.every((term) => titleOf(number).includes(term.replace(/^\w+:/, ''))))
    .filter((number) => !ids.length || ids.some((id) => paperId(number).startsWith(id)))
}

export const paperFeed = (numbers: number[], siteUrl = 'http://arxiv.org', total = numbers.length) =>
  feed(numbers.map((number) => paperEntry(number, siteUrl)).join(''), total)

export const errorFeed = (reason: string) =>
  feed(
    `<entry>
    <id>http://arxiv.org/api/errors#${encodeURIComponent(reason)}</id>
    <title>Error</title>
    <summary>${escapeXml(reason)}</summary>
    <author><name>arXiv api core</name></author>
  </entry>`,
    1,
  )

/**
 * Each paper was updated 6437 s before the one numbered below it, so ascending numbers run from
 * newest to oldest. Paper 1 has 2024-01-31T22:12:43Z.
 */
const paperEntry = (number: number, siteUrl: string) => `
  <entry>
    <id>http://arxiv.org/abs/${paperId(number)}</id>
    <updated>${new Date(Date.UTC(2024, 1, 1) - number * 6_437_000).toISOString().replace('.000', '')}</updated>
    <published>2024-01-02T12:00:00Z</published>
    <title>${escapeXml(titleOf(number))}</title>
    <summary>  Readers return to about one word in eight. We show that these returns predict
where a summary will go wrong, for $n &lt; 10$ languages.
</summary>
    <author><name>Ingrid Halvorsen</name><arxiv:affiliation>Fjord College</arxiv:affiliation></author>
    <author><name>Tomás Reyna</name></author>
    <link href="http://arxiv.org/abs/${paperId(number)}" rel="alternate" type="text/html"/>
    <link title="pdf" href="${siteUrl}/pdf/${paperId(number)}" rel="related" type="application/pdf"/>
    <link title="doi" href="http://dx.doi.org/10.0000/${number}" rel="related"/>
    <arxiv:primary_category term="cs.AI" scheme="http://arxiv.org/schemas/atom"/>
    <category term="cs.AI" scheme="http://arxiv.org/schemas/atom"/>
    <category term="cs.CL" scheme="http://arxiv.org/schemas/atom"/>
  </entry>`

/**
 * `entries` is inserted as it is, so its texts must be escaped already.
 */
const feed = (entries: string, total: number) => `<?xml version="1.0" encoding="UTF-8"?>
<feed xmlns="http://www.w3.org/2005/Atom" xmlns:opensearch="http://a9.com/-/spec/opensearch/1.1/"
  xmlns:arxiv="http://arxiv.org/schemas/atom">
  <id>http://arxiv.org/api/query</id>
  <title>ArXiv Query</title>
  <opensearch:totalResults>${total}</opensearch:totalResults>${entries}
</feed>`

/**
 * The ampersand has to come first, or the one in "&lt;" would be escaped again. This suffices for
 * element text, not for attributes.
 */
const escapeXml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
