// The host as the page calls it: `host.file.getData()` and the like, each typed by the bridge's request table.
import type { HostChannel, Sivu } from '../../bridge/sivu'

export type { HostChannel, Sivu }

// The bridge defines both globals before any script of the page runs.
export const host = globalThis.SIVU

/** For requests, messages and streams that `host` has no function for. */
export const hostChannel = globalThis.hostChannel
