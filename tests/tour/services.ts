// Stand-ins for the outside services that the application uses during the tour.
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { startArxiv } from '../stand-ins/arxiv'
import { startChatService } from '../stand-ins/start-chat-service'

/**
 * The returned `stop` is handed over by itself as a callback, so it works from the local variables
 * and never from `this`.
 */
export async function startTourServices() {
  const [arxiv, chat] = [await startArxiv(), await startChatService()]
  // Each path gets the same page, so following the link to /calls shows the same text again.
  const site = createServer((_request, response) => {
    response.setHeader('content-type', 'text/html')
    response.end(
      '<!doctype html><title>Whales</title><h1>Whales</h1><p>They sing.</p><a href="/calls">Calls</a>',
    )
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose a free port. `address()` knows it only once the server listens,
  // so `siteUrl` can't be built before this wait.
  await once(site, 'listening')
  return {
    env: { SIVU_ARXIV_URL: arxiv.url },
    siteUrl: `http://127.0.0.1:${(site.address() as AddressInfo).port}/`,
    /** Its models never finish, so that questions and tasks stay in progress. */
    addSlowService: (page: Page) =>
      page.evaluate(async (sdkBaseURL) => {
        const models = [{ id: 'stall-at-1' }, { id: 'bow', type: 'embedding' as const }]
        await SIVU.agent.createService({ name: 'Own Server', apiKey: 'k', sdkBaseURL, models })
      }, chat.url),
    stop() {
      arxiv.stop()
      chat.stop()
      // `close()` alone refuses new connections but waits for active ones, so those are ended too.
      site.closeAllConnections()
      site.close()
    },
  }
}
