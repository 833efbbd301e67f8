// Runs in a page of the application before the page's own scripts.
import { SocketConnection } from './connection'
import { buildHostChannel, buildSivu, type HostChannel, type Sivu } from './sivu'
import { FACTS_KEY, type PageFacts, UNLOAD_BINDING_KEY } from './wire/messages'

declare global {
  var SIVU: Sivu
  var hostChannel: HostChannel
}

interface Shelf {
  [FACTS_KEY]?: PageFacts
  [UNLOAD_BINDING_KEY]?: (text: string) => void
}

const shelf = globalThis as Shelf
const { [FACTS_KEY]: facts, [UNLOAD_BINDING_KEY]: sendUnloadMessage } = shelf
delete shelf[FACTS_KEY]
delete shelf[UNLOAD_BINDING_KEY]

// Frames and outside pages get no facts, and so no bridge.
if (facts) {
  const { socketAddress } = facts
  const connection = new SocketConnection(socketAddress, (text) =>
    sendUnloadMessage?.(`${socketAddress} ${text}`),
  )
  globalThis.SIVU = buildSivu(connection, facts)
  globalThis.hostChannel = buildHostChannel(connection)
}
