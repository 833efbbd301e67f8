// Runs in a page of the application before the page's own scripts.
import { SocketConnection } from './connection'
import { buildHostChannel, buildSivu, type HostChannel, type Sivu } from './sivu'
import { FACTS_KEY, type PageFacts } from './wire/messages'

declare global {
  var SIVU: Sivu
  var hostChannel: HostChannel
}

const shelf = globalThis as unknown as Record<string, PageFacts | undefined>
const facts = shelf[FACTS_KEY]
delete shelf[FACTS_KEY]

// Frames and outside pages get no facts, and so no bridge.
if (facts) {
  const connection = new SocketConnection(facts.socketAddress)
  globalThis.SIVU = buildSivu(connection, facts)
  globalThis.hostChannel = buildHostChannel(connection)
}
