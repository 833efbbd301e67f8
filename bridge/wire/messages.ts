// The messages between a page and the host. `name` is that of a request, a one-way message or a push stream.
import type { SentError } from '../../base/errors/coded-error'

export type PageMessage =
  | { kind: 'request'; id: number; name: string; args: unknown[] }
  | { kind: 'send'; name: string; payload: unknown }

export type HostMessage =
  | { kind: 'answer'; id: number; answer: unknown }
  | ({ kind: 'failure'; id: number } & SentError)
  | { kind: 'push'; name: string; payload: unknown }
  /** The number of frames of this socket that have arrived. */
  | { kind: 'ack'; count: number }

/** The data that the platform gives to the bridge script before any script of the page runs. */
export interface PageFacts {
  /** The address of the WebSocket, which includes the window's secret. */
  socketAddress: string
  /** The beginning of the addresses under which the page loads local files. See `fileAddress`. */
  filesAddress: string
  windowId: number
  platform: string
  arch: string
}

/** The global variable of the page that holds the facts until the bridge script removes them. */
export const FACTS_KEY = '__sivuPageFacts'

/**
 * The global function of the page that sends a text to the host even when the page closes right afterwards. Frames have
 * this function too, so the text must begin with the address of the socket, which they don't know.
 */
export const UNLOAD_BINDING_KEY = '__sivuUnloadMessage'

/** Returns the address under which a page loads the local file at an absolute path. */
export const fileAddress = (facts: Pick<PageFacts, 'filesAddress'>, path: string) =>
  facts.filesAddress + encodeURIComponent(path)
