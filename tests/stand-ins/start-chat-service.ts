import { startStandIn } from './start-stand-in'

export type { ServiceLogEntry } from './start-stand-in'

/** Starts the stand-in for AI services. `chat-service.mjs` lists its models. */
export async function startChatService() {
  const service = await startStandIn('chat-service.mjs')
  /** Returns how often each text was translated in full. */
  const translated = async () =>
    (await (await fetch(new URL('/translated', service.url))).json()) as Record<string, number>
  return { ...service, translated }
}
