// Runs chat requests with the real SDK and its real process, but with a scripted service and a fake window.
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { afterAll, beforeAll, beforeEach, vi } from 'vitest'
import type { ChatNotifications, StreamChatRequest, StreamChatResult } from '../../../bridge/ai'
import { agentProcessesOf } from '../../../tests/processes'
import { type AgentServiceStandIn, startAgentService } from '../../../tests/stand-ins/agent-service'
import { createUuid, defaultLibraryPath, resolveUserDataPath, storeSetting } from '../../host'
import { FakePlatform, FakeWindow } from '../../host/testing/fake-platform'
import { ownUserData } from '../../host/testing/own-user-data'
import { createService } from '../../plugins'
import { chatRequests } from '../chat/chat'
import { messageText } from '../chat/system-rules'
import { agentRunner } from '../runner'

export const KEY = 'sk-of-the-user'

/**
 * The fields marked with "!" are empty until the hooks of withRealAgent have run: the service is
 * started once for a test file, while window, requests and signalId are replaced before each test.
 */
class RealAgent {
  service!: AgentServiceStandIn
  window!: FakeWindow
  requests!: ReturnType<typeof chatRequests>
  /** Every test gets a new chat. */
  signalId = ''
  /** The first lines of all requests to hosts other than the service. The requests are not forwarded. */
  readonly proxied: string[] = []

  /**
   * The fields of more are spread last, so they replace the defaults. When more has messages, the
   * question is not sent: both the messages and the typed part then come from that list, the part
   * from its last message.
   */
  async ask(question: string, more: Partial<StreamChatRequest> = {}): Promise<StreamChatResult> {
    const { messages = [{ role: 'user', content: question }] } = more
    const reply = await this.requests['agent.streamChat']({
      serviceId: 'stand-in',
      messages,
      parts: [{ text: messageText(messages.at(-1)?.content), origin: 'typed' }],
      signalId: this.signalId,
      ...more,
    })
    // A failed reply becomes a rejection, so a test can use the returned data without checking for
    // success.
    if (!reply.success) throw new Error(reply.error.message)
    return reply.data
  }

  /**
   * Reaches only a chat that was asked under the current signalId, not one for which more gave
   * another id.
   */
  stop = () => this.requests['agent.cancelChat']({ signalId: this.signalId })

  pushes<Type extends keyof ChatNotifications>(type: Type): ChatNotifications[Type][] {
    const pushes = this.window.pushes.map(
      ([, push]) => push as { type: string; data: ChatNotifications[Type] },
    )
    return pushes.filter((push) => push.type === type).map(({ data }) => data)
  }

  processIds = () => agentProcessesOf(process.pid)
}

/** Call it at the top of a test file. */
export function withRealAgent(): RealAgent {
  ownUserData()
  const agent = new RealAgent()
  const proxy = createServer((socket) =>
    socket.once('data', (head) => {
      // With "CONNECT a.org:443 HTTP/1.1\r\nHost: ..." only the text before the first "\r" is
      // kept.
      agent.proxied.push(String(head).split('\r', 1).join())
      socket.destroy()
    }),
  )
  beforeAll(async () => {
    const home = resolveUserDataPath('home')
    for (const folder of [home, defaultLibraryPath()]) mkdirSync(folder, { recursive: true })
    vi.stubEnv('HOME', home)
    // Port 0 lets the system choose a free port, which is known only once the server listens. The
    // setting below needs it.
    await once(proxy.listen(0, '127.0.0.1'), 'listening')
    const { port } = proxy.address() as AddressInfo
    await storeSetting('proxy', {
      type: 'custom',
      proxy: [{ type: 'http', hostname: '127.0.0.1', port, active: true }],
    })
    agent.service = await startAgentService()
    await createService({
      name: 'Stand-in',
      apiKey: KEY,
      sdkBaseURL: agent.service.url,
      models: [{ id: 'lantern' }],
    })
  })
  beforeEach(() => {
    // All tests of a file share the service, so what one test recorded or limited must not reach
    // the next. The proxied list is not emptied here and grows over the whole file.
    agent.service.requests.length = 0
    agent.service.limits.maxChars = undefined
    agent.signalId = createUuid()
    agent.window = new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })
    agent.requests = chatRequests({ platform: new FakePlatform(), window: agent.window })
  })
  afterAll(async () => {
    // The runner is disposed of while both servers are still up, so they close last.
    await agentRunner.dispose()
    agent.service.stop()
    proxy.close()
  })
  // Returned before the hooks have run, so read its fields inside a test and don't destructure
  // them at the top.
  return agent
}
