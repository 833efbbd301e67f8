/*
 * Puts one cache, shared by all callers, in front of ask. Only parsed values are stored, so a
 * failed, stopped or unusable question is sent again next time.
 */
import type { z } from 'zod/mini'
import { type Answer, type Asker, ask, type Question } from '../asking'
import { AnswerCache } from './answer-cache'

const cache = new AnswerCache()

/** Asks a question, unless the same model has already answered it. */
export async function askCached<Schema extends z.ZodMiniType>(
  asker: Asker,
  question: Question<Schema>,
): Promise<Answer<z.output<Schema>>> {
  const { serviceId, modelId } = asker.options
  const { prompt, system, payload } = question
  const key = await AnswerCache.keyOf([serviceId, modelId, prompt, system, payload])
  // A hit is the stored object itself, so callers must not modify it.
  const known = cache.get<z.output<Schema>>(key)
  if (known !== undefined) return { kind: 'value', value: known }
  const answer = await ask(asker, question)
  if (answer.kind === 'value') cache.set(key, answer.value)
  return answer
}
