// The translation service over a host in memory, with replies that a test defines.
import { toSentError } from '../../../base/errors/coded-error'
import type { StreamChatRequest } from '../../../bridge/ai'
import { eventBus } from '../../common/events'
import { type Answers, fakeHost } from '../../dev/fake-host'
import type { ItemCache, Translations } from '../service/item-cache'
import { PluginTranslateService } from '../service/translate-service'

/** A text is streamed and returned, an error fails the request, and `undefined` waits for a cancel. */
export type ScriptedReply = string | Error | undefined

/**
 * Numbers the items from 0 within each request, as the reader of the replies expects.
 */
export const translated = (texts: string[]) =>
  JSON.stringify(texts.map((text, index) => ({ index, text: `译${text}` })))

/**
 * `answers` is spread last, so a test can add handlers to the host or replace the ones defined
 * here.
 */
export function scriptedService(
  replyTo: (texts: string[], requestIndex: number) => ScriptedReply,
  answers: Answers = {},
) {
  /** The texts of each request. */
  const sent: string[][] = []
  // Reaches all waiting requests at once, whatever their `signalId`.
  const cancellation = new EventTarget()
  const { host, requests } = fakeHost({
    'app.actionTrack': () => undefined,
    'agent.cancelChat': () => ({
      success: true,
      data: { interrupted: cancellation.dispatchEvent(new Event('cancel')) },
    }),
    async 'agent.streamChat'(request) {
      const texts = textsOf(request)
      // `push` returns the new length, so 1 less is the index of this request, starting at 0.
      const reply = replyTo(texts, sent.push(texts) - 1)
      if (reply instanceof Error) return { success: false, error: toSentError(reply) }
      const { signalId = '' } = request
      const text = reply ?? ''
      const data = {
        success: true,
        text,
        message: text,
        signalId,
        mode: 'service',
        scene: 'translation',
      } as const
      if (reply === undefined) {
        // Nothing is awaited between the entry in `sent` and this listener, so a test that has
        // seen the entry can cancel without the event being lost.
        await new Promise((resolve) => cancellation.addEventListener('cancel', resolve))
        return { success: true, data: { ...data, aborted: true } }
      }
      // Pieces of at most 7 characters cut the JSON in the middle of items, which makes the stream
      // parser join them. The `s` flag keeps line breaks, and an empty text has no match.
      for (const message of text.match(/.{1,7}/gs) ?? [])
        eventBus.emit('update:chat', { chatId: signalId, message, fullMessage: '' })
      return { success: true, data }
    },
    ...answers,
  })
  const service = new PluginTranslateService(host, { getPluginField: () => 2048 }, memoryCache())
  return { service, sent, requests }
}

function textsOf({ messages }: StreamChatRequest): string[] {
  // Relies on the prompt ending with the items as JSON on a single last line.
  const items: { text: string }[] = JSON.parse(String(messages[0]?.content).split('\n').at(-1) ?? '')
  return items.map(({ text }) => text)
}

function memoryCache(): ItemCache {
  const scopes = new Map<string, Translations>()
  const itemsOf = (scope: string) => scopes.get(scope) ?? new Map<string, string>()
  return {
    // Hands out a copy, so later additions and removals do not alter what a caller has read.
    read: async (scope) => new Map(itemsOf(scope)),
    add: async (scope, items) => void scopes.set(scope, new Map([...itemsOf(scope), ...items])),
    async remove(scope, texts) {
      for (const text of texts) itemsOf(scope).delete(text)
    },
  }
}
