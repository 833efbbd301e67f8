// What travels between a page and the host, each way. `name` is a request, a one-way message or a push stream.
import type { SentError } from '../../base/errors/coded-error'

export type PageMessage =
  | { kind: 'request'; id: number; name: string; args: unknown[] }
  | { kind: 'send'; name: string; payload: unknown }

export type HostMessage =
  | { kind: 'answer'; id: number; answer: unknown }
  | ({ kind: 'failure'; id: number } & SentError)
  | { kind: 'push'; name: string; payload: unknown }
  /** How many frames of this socket have arrived. */
  | { kind: 'ack'; count: number }

/** What the platform hands to the page's bridge before any script of the page runs. */
export interface PageFacts {
  /** WebSocket address with the window's secret. */
  socketAddress: string
  /** Base of the addresses under which the page loads local files; see `fileAddress`. */
  filesAddress: string
  windowId: number
  platform: string
  arch: string
}

/** The name of the page's global that holds the facts until the bridge script takes them away. */
export const FACTS_KEY = '__sivuPageFacts'

/**
 * The name of the page's global that brings a text to the host even when the page is gone a moment later. Frames have it
 * too, so the text begins with the socket address, which they don't know.
 */
export const UNLOAD_BINDING_KEY = '__sivuUnloadMessage'

/** The address under which a page loads the local file at an absolute path. */
export const fileAddress = (facts: Pick<PageFacts, 'filesAddress'>, path: string) =>
  facts.filesAddress + encodeURIComponent(path)
