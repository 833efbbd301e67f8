// A single AI service for all features, like the one that a user enters. It speaks both API formats, has all models of
// `chat-service.mjs`, and answers scripted questions and those of the learning wiki.
import { once } from 'node:events'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { startLearningService } from './learning-service'
import { startChatService } from './start-chat-service'

/** The caller has to stop the service. */
export async function startAiService() {
  const [agent, chat] = await Promise.all([startLearningService(), startChatService()])
  let isHeld = Promise.resolve()

  const server = createServer(async (incoming, outgoing) => {
    await isHeld
    const { method, url = '', headers } = incoming
    const target = new URL(url, url.startsWith('/v1/messages') ? agent.url : chat.url)
    const forwarded = request(target, { method, headers })
    forwarded.on('response', (answer) =>
      answer.pipe(outgoing.writeHead(answer.statusCode ?? 502, answer.headers)),
    )
    forwarded.on('error', () => outgoing.destroy())
    outgoing.on('close', () => forwarded.destroy())
    incoming.pipe(forwarded)
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    play: agent.play,
    log: chat.log,
    /** No request is answered before the returned function is called. */
    hold(): () => void {
      let release = () => {}
      isHeld = new Promise((resolve) => {
        release = resolve
      })
      return release
    },
    stop() {
      server.close()
      server.closeAllConnections()
      agent.stop()
      chat.stop()
    },
  }
}
