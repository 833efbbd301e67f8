import { startStandIn } from './start-stand-in'

export type { ServiceLogEntry } from './start-stand-in'

/** The stand-in for an AI service of any kind. */
export async function startChatService() {
  const service = await startStandIn('chat-service.mjs')
  /** How often each text was translated in full. */
  const translated = async () =>
    (await (await fetch(new URL('/translated', service.url))).json()) as Record<string, number>
  return { ...service, translated }
}
