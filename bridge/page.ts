// This script runs in each page of the application, before the page's own scripts.
import { SocketConnection } from './connection'
import { buildHostChannel, buildSivu, type HostChannel, type Sivu } from './sivu'
import { FACTS_KEY, type PageFacts, UNLOAD_BINDING_KEY } from './wire/messages'

declare global {
  var SIVU: Sivu
  var hostChannel: HostChannel
}

interface PageGlobals {
  [FACTS_KEY]?: PageFacts
  [UNLOAD_BINDING_KEY]?: (text: string) => void
}

const pageGlobals = globalThis as PageGlobals
const { [FACTS_KEY]: facts, [UNLOAD_BINDING_KEY]: sendUnloadMessage } = pageGlobals
delete pageGlobals[FACTS_KEY]
delete pageGlobals[UNLOAD_BINDING_KEY]

// Frames and outside pages get no facts, and therefore no access to the host.
if (facts) {
  const { socketAddress } = facts
  const connection = new SocketConnection(socketAddress, (text) =>
    sendUnloadMessage?.(`${socketAddress} ${text}`),
  )
  globalThis.SIVU = buildSivu(connection, facts)
  globalThis.hostChannel = buildHostChannel(connection)
}
